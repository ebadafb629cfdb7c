/*
 * Describes saved addresses to the record page and the list page, which share this one object. It
 * says what is read along with a row, which fields the form has, and how the list groups, sorts,
 * filters and searches. The list's clause comes from the `owners` of the page, and `map` gives
 * each row the `owner` by which it is grouped.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import { type MiDireccion, ownerOf, textsOf } from './direccion.model';
import { type AddressOwners, ownersClause } from './owners';

const { required } = Validators;

/**
 * Record and list both need the place, because `textsOf` falls back on `ubicacion` for a name or a
 * line that is empty in the row.
 */
const PLACE = [
  'ubicacion{direccion.idUbicacion}',
  ['poblacion{ubicacion.idPoblacion}(locality,aliasLocality)'],
];

/**
 * The form requires `descripcion` and `direccion` although a stored row may hold null in either:
 * the record page fills them from the place on opening and empties them again on saving.
 */
export const direccionesSchema: EntitySchema<MiDireccion> = {
  name: { singular: 'direccion', plural: 'direcciones' },
  friendly: { singular: 'mi-direccion', plural: 'mis-direcciones' },
  detail: {
    route: 'mi-perfil/mi-direccion/:id',
    headerTitle: 'generic.direccion',
    relations: PLACE,
    // The record page of an address knows by whom it is used.
    queryParams: ({ idCliente, idPersona }: MiDireccion) =>
      idCliente ? { idCliente } : idPersona ? { idPersona } : {},
    joining: {
      whole: [['idUbicacion', 'direccion', 'ubicacion']],
      written: {
        fields: {
          idUbicacion: { label: 'generic.direccion', as: (row: MiDireccion) => textsOf(row).direccion },
        },
      },
    },
    frm: new FormGroup({
      idreg: new FormControl(),
      idCliente: new FormControl(),
      idEmpresa: new FormControl(),
      idPersona: new FormControl(),
      idUbicacion: new FormControl(),
      tipo: new FormControl(),
      descripcion: new FormControl(null, required),
      direccion: new FormControl(null, required),
      observaciones: new FormControl(),
      favorito: new FormControl(false),
      ubicacion: new FormGroup({
        infraestructura: new FormControl(),
        parada: new FormControl(false),
        descripcion: new FormControl(),
        direccion: new FormControl(),
        codigoPostal: new FormControl(),
        idPoblacion: new FormControl(),
        lat: new FormControl(),
        lng: new FormControl(),
        url: new FormControl(),
      }),
    }),
  },
  list: {
    headerTitle: 'mis-direcciones.listTitle',
    addNewText: 'direcciones.addNew',
    loadingText: 'common.loading',
    relations: [
      ...PLACE,
      'cliente{idCliente}',
      ['empresa{idEmpresa}(razonSocial)', 'user{idUser}(nombre,apellidos)'],
      'persona{idPersona}(nombre,apellidos)',
    ],
    paginate: true,
    itemsPerPage: 100,
    // Writes into the row itself. A client counts before a passenger, and the client's user before
    // the company, so a row with only a company is grouped under its `razonSocial`.
    map: (row: MiDireccion) => Object.assign(row, { owner: ownerOf(row) }),
    groupBy: 'owner',
    orderBy: '-favorito,descripcion',
    filter: {
      pipe: ['descripcion', 'direccion', 'ubicacion.direccion', 'observaciones'],
      filterBehavior: 'local',
    },
    // With `idCliente` 5 and `idDomicilio` 9 this asks for rows without the hidden bit whose
    // `idCliente` is 5 or whose `idreg` is 9. If no owner is known, or the asker's filter names
    // some, just the clause on the hidden bit remains.
    search: (page: { owners: AddressOwners }) => ownersClause(page.owners),
  },
};
