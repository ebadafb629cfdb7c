/*
 * Describes two views of coupons to the shared pages: the catalogue with its record, and the
 * coupons that a user holds. The second leans on its page, which words each row and decides what
 * is eligible, available and tickable; the schema only calls it at the right points.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { CUPON_VALIDO_DURACION, TIPO_VALOR_PERCENTIL } from '@core/constants/coupons';
import type { EntitySchema } from '@core/entity/entity-schema';
import { type Cupon, type CuponUser, isImporte } from './cupon.model';

const { min, required } = Validators;

/**
 * A value means nothing without its kind: 5 is 5 € as an amount but 500 % as a fraction, so the
 * two are joined as one answer. The same goes for the kind of validity, its days and its dates.
 */
export const cuponesSchema: EntitySchema<Cupon> = {
  name: { singular: 'cupon', plural: 'cupones' },
  detail: {
    confirmDelete: false,
    joining: {
      whole: [
        ['tipoValor', 'valor'],
        ['validoTipoString', 'validoTipo', 'validoDias', 'validoDesde', 'validoHasta'],
      ],
      written: {
        fields: {
          // 0.05 is 5 % or five cents.
          tipoValor: {
            label: 'generic.valor',
            // Picks the writer by the coupon's own kind, so 0.05 comes out as a percentage and 5
            // as money.
            as: (cupon: Cupon, _say, write) => write[isImporte(cupon) ? 'currency' : 'percent'](cupon.valor),
          },
        },
      },
    },
    frm: new FormGroup({
      idreg: new FormControl(),
      nombre: new FormControl('', required),
      codigo: new FormControl(''),
      idLocalizeTitle: new FormControl(null, required),
      idLocalizeDescription: new FormControl(null, required),
      interpolateParams: new FormControl(),
      validoTipo: new FormControl(CUPON_VALIDO_DURACION),
      validoTipoString: new FormControl('duracion'),
      validoDias: new FormControl(0, min(0)),
      validoDesde: new FormControl(),
      validoHasta: new FormControl(),
      cantidad: new FormControl(1, min(0)),
      cantidadUsuario: new FormControl(1, min(0)),
      tipoValor: new FormControl(TIPO_VALOR_PERCENTIL),
      valor: new FormControl(null, [required, min(0)]),
      activado: new FormControl(0),
      desactivable: new FormControl(1),
      disponible: new FormControl(0, required),
      acumulable: new FormControl(null, required),
      accion: new FormControl(),
      fichero: new FormControl(),
    }),
  },
  list: {
    paginate: false,
    loadingText: 'common.loading',
    orderBy: 'nombre',
    filter: { pipe: 'nombre', filterBehavior: 'local' },
  },
};

/** What the schema asks of the list of somebody's coupons. */
interface CuponesPage {
  idServicio: number | string | null;
  canCheck(row: CuponUser): boolean;
  isEligible(row: CuponUser): boolean;
  isDisponible(row: CuponUser): boolean;
  inWords(row: CuponUser): CuponUser;
}

/**
 * Builds the relations for one translated text. For `title` they are
 * `localize->title{cupon.idLocalizeTitle}` and, nested below it, the translations as `title_lang`,
 * matched by the `idreg` of the first.
 */
const text = (name: string, column: string) => [
  `localize->${name}{cupon.${column}}`,
  [`localize_lang->${name}_lang{${name}.idreg=localize_lang.idLocalize}`],
];

/** The coupons that the signed-in user holds, used ones too. */
export const cuponesUsersSchema: EntitySchema<CuponUser> = {
  name: { singular: 'cuponUser', plural: 'cuponesUsers' },
  list: {
    paginate: false,
    loadingText: 'common.loading',
    relations: [
      'cupon',
      [...text('title', 'idLocalizeTitle'), ...text('description', 'idLocalizeDescription')],
    ],
    // Without a trip, null is returned in place of a parameter.
    params: ({ idServicio }: CuponesPage) => (idServicio ? `idServicio=${idServicio}` : null),
    // Gives the row its `titulo`, which the filter below searches.
    map: (row, page: CuponesPage) => page.inWords(row),
    // Available coupons give 0 and the others 1, which keeps the two in separate groups.
    groupBy: (row, page) => Number(!(page as CuponesPage).isDisponible(row)),
    filter: {
      pipe: 'titulo',
      filterBehavior: 'local',
      preFilter: (row, page: CuponesPage) => page.isEligible(row),
    },
    multiSelectModes: [
      {
        name: 'usar',
        multi: true,
        oneByOne: true,
        icon: 'ticket',
        color: 'highlighted',
        checkedIcon: 'checkmark-circle',
        uncheckedIcon: 'radio-button-off',
        // Asks the page for each row, since whether a coupon can be ticked is not fixed in the
        // schema.
        checkable: (row, page) => (page as CuponesPage).canCheck(row),
      },
    ],
  },
};
