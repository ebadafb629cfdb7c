/*
 * Builds the forms of a test screen and the values they start with. The sample record and the two
 * extra groups come from functions, so each caller gets objects of its own to change, whereas the
 * record's form sits inside the schema constant and is one instance for whoever imports it. Names
 * hold the parts together: each control of `testForm` has a field in `sampleRow`, and `statesForm`
 * makes its control names out of `values` and `controlStates`.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntityRow, EntitySchema } from '@core/entity/entity-schema';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { patterns } from '@core/util/patterns';

/**
 * The fields declared here have exact types. The others come through the `Record` as unknown, so
 * reading one as something definite takes a cast.
 */
export interface TestRow extends EntityRow, Record<string, unknown> {
  idRole: number | null;
  idAbstractRole: number | null;
  role: { name: string } | null;
}

/**
 * A function and not a shared control, because a control belongs to one parent and holds one
 * value.
 */
const required = () => new FormControl<unknown>(null, Validators.required);
const optional = () => new FormControl<unknown>(null);
/**
 * The pattern lets an empty value pass. So `telefono2` may stay null, and `telefono` has to add
 * `Validators.required` to insist on a number.
 */
const phone = (...more: (typeof Validators.required)[]) =>
  new FormControl<unknown>(null, [Validators.pattern(patterns.phoneNumber), ...more]);

const testForm = () =>
  new FormGroup({
    razonSocial: required(),
    nombre: required(),
    apellidos: optional(),
    telefono: phone(Validators.required),
    telefono2: phone(),
    email: new FormControl<unknown>(null, [Validators.required, Validators.email]),
    idLang: required(),
    idLang2: optional(),
    idLang3: required(),
    idLang4: optional(),
    esAbonado: required(),
    esAbonado2: required(),
    esAbonado3: optional(),
    interno: required(),
    interno2: required(),
    interno3: optional(),
    importeIva: required(),
    tipoIva: required(),
    tipoIva2: required(),
    tipoIva3: optional(),
    emision: required(),
    emision2: required(),
    emision3: optional(),
    idRole: required(),
    idRole2: required(),
    idRole3: optional(),
    observaciones: optional(),
  });

export const testFormSchema: EntitySchema<TestRow> = {
  name: { singular: 'dummy', plural: 'dummy' },
  detail: {
    headerTitle: 'Test form controls',
    confirmDelete: false,
    relations: 'role{idRole}(name)',
    frm: testForm(),
  },
};

/**
 * Several required fields are null, `nombre` and `idLang3` among them, so the form is invalid as
 * soon as it is filled. `idLang4` is null as well but optional, and stays valid.
 */
export const sampleRow = (): TestRow => ({
  idreg: 1,
  razonSocial: 'Transports Urbans del Vallès, S.L.',
  nombre: null,
  apellidos: null,
  telefono: '937 25 00 11',
  telefono2: null,
  email: null,
  idLang: 2,
  idLang2: null,
  idLang3: null,
  idLang4: null,
  esAbonado: true,
  esAbonado2: true,
  esAbonado3: false,
  interno: '2026-00042',
  interno2: null,
  interno3: null,
  importeIva: 12.54,
  tipoIva: 0.1,
  tipoIva2: null,
  tipoIva3: null,
  emision: '2026-03-14',
  emision2: null,
  emision3: null,
  idAbstractRole: 1,
  idRole: 4,
  idRole2: null,
  idRole3: null,
  role: { name: 'Admin' },
  observaciones: null,
});

/** For the controls that the sample record has no field for. */
export const moreForm = () =>
  new FormGroup({
    fecha: new FormControl<unknown>('2026-03-14'),
    hora: new FormControl<unknown>('09:05'),
    llegada: new FormControl<unknown>('2026-03-14 10:32'),
    salida: new FormControl<unknown>(null, Validators.required),
    velocidad: new FormControl<unknown>(80),
    distancia: new FormControl<unknown>(12345.678),
    atributos: new FormControl<unknown>({ idreg: 7, silla: true, plazas: 4 }),
  });

const LONG = 'Transportes Interurbanos del Baix Empordà i la Costa Brava, Sociedad Cooperativa Limitada';

/** A value for each control of the table below the sample record, and a long one. */
const values: Record<string, [filled: unknown, long: unknown]> = {
  texto: ['Ana', LONG],
  notas: ['Llamar antes', `${LONG}. ${LONG}.`],
  numero: [1234.5, 123456789.12],
  porcentaje: [0.21, 12345.6789],
  importe: [12.5, 9876543.21],
  idioma: [2, 2],
  horario: [1, 1],
  fecha: ['2026-03-14', '2026-09-30'],
  hora: ['09:05', '23:59'],
  salida: ['2026-03-14 10:32', '2026-09-30 23:59'],
  activo: [1, 1],
  acepta: [1, 1],
};

/**
 * The order here is the order in which `statesForm` adds the controls. A state that is added gets
 * the filled value and no validator unless the two choices in there learn about it.
 */
export const controlStates = ['empty', 'filled', 'locked', 'required', 'long', 'refused'] as const;

/** Every control in every state: `numero-locked` and so on. */
export const statesForm = () =>
  new FormGroup(
    Object.fromEntries(
      controlStates.flatMap((state) =>
        Object.entries(values).map(([control, [filled, long]]) => {
          // `numero` is null in `empty` and `required`, 123456789.12 in `long`, and 1234.5 in the
          // other three.
          const value = state === 'empty' || state === 'required' ? null : state === 'long' ? long : filled;
          // The remaining states find no entry and get no validator. `refused` fails for whatever
          // value is entered, so that control can't become valid. `locked` isn't disabled here: it
          // differs from `filled` by its name alone.
          const validator = { required: Validators.required, refused: () => ({ refused: true }) }[
            state as string
          ];
          // Twelve values in six states make 72 controls. The names must stay distinct, as
          // `Object.fromEntries` keeps just the last of two equal ones.
          return [`${control}-${state}`, new FormControl<unknown>(value, validator)];
        }),
      ),
    ),
  );

/**
 * The `key` is what ties a definition to a value: `atributos` in `moreForm` has `silla` and
 * `plazas`, while the other three definitions start without one.
 */
export const attributes: JsonFieldDefinition[] = [
  {
    id: 1,
    key: 'silla',
    code: 'PMR',
    label: 'Silla de ruedas',
    type: 'boolean',
    color: 'tertiary',
    order: 1,
  },
  { id: 2, key: 'mascota', code: 'MAS', label: 'Mascotas', type: 'boolean', color: 'success', order: 2 },
  { id: 3, key: 'plazas', label: 'Plazas', type: 'number', order: 3 },
  { id: 4, key: 'revision', label: 'Revisión', type: 'datetime', order: 4 },
  { id: 5, key: 'nota', label: 'Nota', type: 'string', order: 5 },
];
