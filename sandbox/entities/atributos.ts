/*
 * Declares the catalogue of attributes, the link table that says which fleets offer which of them,
 * and one value table for each kind of thing that has attributes. The catalogue drives the rest:
 * flotasAtributos and offerAttributes pick the rows that aren't required, while attributeValues
 * reads those of one kind and adds a row with a member for each to that kind's value table. Sample
 * rows depend on that order, which seed.rows ensures by filling the table it is asked for first.
 */
import {
  entity,
  type EntityDeclaration,
  isStaff,
  isSuper,
  type Row,
  type Seed,
  type Values,
} from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { ownsFleet } from './own-fleet.ts';

/**
 * The number is what a catalogue row stores in entidad; the name also ends the value table's own
 * name, as in atributosZona, so renaming a kind renames its table.
 */
export const KINDS = { Vehiculo: 1, Conductor: 2, Cliente: 3, Persona: 4, Zona: 5 } as const;
export type Kind = keyof typeof KINDS;

const [BOOLEAN, NUMBER, TEXT, DATE] = [1, 2, 3, 4];

/** Kind, key, label, value type, icon, colour, whether every fleet has it. */
const CATALOGUE: readonly (readonly [Kind, string, string, number, string, string, boolean])[] = [
  ['Vehiculo', 'plazas', 'Plazas', NUMBER, 'people-outline', 'primary', true],
  ['Vehiculo', 'aireAcondicionado', 'Aire acondicionado', BOOLEAN, 'snow-outline', 'tertiary', true],
  ['Vehiculo', 'adaptado', 'Adaptado a silla de ruedas', BOOLEAN, 'accessibility-outline', 'primary', true],
  ['Vehiculo', 'sillaInfantil', 'Silla infantil', BOOLEAN, 'happy-outline', 'success', false],
  ['Vehiculo', 'mascotas', 'Admite mascotas', BOOLEAN, 'paw-outline', 'warning', false],
  ['Vehiculo', 'electrico', 'Eléctrico', BOOLEAN, 'flash-outline', 'success', false],
  ['Vehiculo', 'maleteroGrande', 'Maletero grande', BOOLEAN, 'briefcase-outline', 'medium', false],
  ['Vehiculo', 'wifi', 'Wifi a bordo', BOOLEAN, 'wifi-outline', 'tertiary', false],
  ['Vehiculo', 'modelo', 'Modelo', TEXT, '', 'medium', false],
  ['Vehiculo', 'itv', 'Próxima ITV', DATE, 'calendar-outline', 'medium', false],
  ['Conductor', 'ingles', 'Habla inglés', BOOLEAN, 'language-outline', 'primary', true],
  ['Conductor', 'frances', 'Habla francés', BOOLEAN, 'language-outline', 'tertiary', false],
  ['Conductor', 'primerosAuxilios', 'Primeros auxilios', BOOLEAN, 'medkit-outline', 'danger', false],
  ['Conductor', 'noFumador', 'No fumador', BOOLEAN, 'ban-outline', 'success', false],
  ['Conductor', 'experiencia', 'Años de experiencia', NUMBER, '', 'medium', false],
  ['Cliente', 'usaTarifas', 'Abonado: usa tarifas', BOOLEAN, 'pricetags-outline', 'primary', true],
  ['Cliente', 'requiereAlbaran', 'Requiere albarán', BOOLEAN, 'document-text-outline', 'medium', false],
  ['Cliente', 'vip', 'Cliente preferente', BOOLEAN, 'star-outline', 'warning', false],
  ['Persona', 'movilidadReducida', 'Movilidad reducida', BOOLEAN, 'accessibility-outline', 'primary', true],
  ['Persona', 'viajaConMascota', 'Viaja con mascota', BOOLEAN, 'paw-outline', 'warning', false],
  ['Persona', 'menorNoAcompanado', 'Menor no acompañado', BOOLEAN, 'happy-outline', 'danger', false],
  ['Zona', 'bajasEmisiones', 'Zona de bajas emisiones', BOOLEAN, 'leaf-outline', 'success', true],
];

/** What tells those with the same icon apart. */
const CODES: Record<string, string> = { ingles: 'EN', frances: 'FR' };

export const atributos = entity({
  plural: 'atributos',
  singular: 'atributo',
  writers: isSuper,
  columns: {
    attrName: '',
    labelName: '',
    codigo: '',
    icono: '',
    color: '',
    entidad: 1,
    tipo: 1,
    prioridad: 0,
    requerido: 0,
    indexado: 0,
  },
  // The first entry becomes codigo 'PLA' with prioridad 1, and 'ingles' takes 'EN' from CODES
  // instead of 'HAB', which 'frances' would share. The last member of an entry sets both requerido
  // and indexado.
  rows: () =>
    CATALOGUE.map(([kind, attrName, labelName, tipo, icono, color, global], index) => ({
      attrName,
      labelName,
      codigo: CODES[attrName] ?? labelName.slice(0, 3).toUpperCase(),
      icono,
      color,
      entidad: KINDS[kind],
      tipo,
      prioridad: index + 1,
      requerido: Number(global),
      indexado: Number(global),
    })),
});

/** Whoever activates them is asked for them in every booking. */
const NOT_ASKED = ['modelo', 'itv', 'experiencia'];

export const flotasAtributos = entity({
  plural: 'flotasAtributos',
  singular: 'flotaAtributo',
  // Without a row yet, being staff is enough; an existing link must also belong to a fleet that
  // ownsFleet accepts.
  writers: (user, row, store) => isStaff(user) && (!row || ownsFleet(user, row['idFlota'], store)),
  columns: { idFlota: null, idAtributo: null },
  rows: ({ random, rows }) => {
    const optional = rows('atributos').filter((row) => !row['requerido']);
    // The catalogue has 15 optional attributes, so 11 are asked for (10.5 rounded). Those in
    // NOT_ASKED are dropped after the draw, which can leave a fleet with fewer.
    return rows('flotas').flatMap((flota) =>
      random
        .some(optional, Math.round(optional.length * 0.7))
        .filter((one) => !NOT_ASKED.includes(String(one['attrName'])))
        .map((one) => ({ idFlota: flota.idreg, idAtributo: one.idreg })),
    );
  },
});

/** What a new fleet can offer, which no screen writes: all that its clients may ask for. */
export function offerAttributes(store: Store, idFlota: number): void {
  // With the catalogue as seeded this adds 12 links: 15 optional attributes less the 3 in
  // NOT_ASKED. Existing links aren't looked up, so a second call for the same fleet adds them
  // again.
  for (const { idreg, attrName, requerido } of store.table('atributos').all())
    if (!requerido && !NOT_ASKED.includes(String(attrName)))
      store.table('flotasAtributos').add({ idFlota, idAtributo: idreg });
}

const EMPTY = { [BOOLEAN]: false, [NUMBER]: 0, [TEXT]: null, [DATE]: null };

/** Adds what somebody needs, which is seldom more than one thing, and tells its key. */
export const needValues = (seed: Seed, kind: Kind): number => attributeValues(seed, kind, 0.4, {}, 1);

/** Adds a value row of one kind, most flags off, and tells its key; `most` limits how many are on. */
export function attributeValues(
  seed: Seed,
  kind: Kind,
  likely: number,
  given: Values = {},
  most = Infinity,
): number {
  const values: Values = {};
  let left = most;
  for (const { attrName, entidad, tipo } of seed.rows('atributos') as readonly (Row &
    Record<string, never>)[]) {
    if (entidad !== KINDS[kind]) continue;
    // The chance is drawn before the limit is looked at, so `most` doesn't alter how many draws
    // are made. With most = 1, a person who got movilidadReducida has left = 0, and the two flags
    // after it stay false whatever is drawn.
    values[attrName] = tipo === BOOLEAN ? seed.random.chance(likely) && left > 0 : EMPTY[tipo];
    if (values[attrName] === true) left--;
  }
  // Given values come last: they override what was drawn and don't count towards `most`.
  return seed.add(`atributos${kind}`, { ...values, ...given }).idreg;
}

/**
 * The columns are the catalogue's, not the declaration's, so `open` makes Table store whatever
 * members arrive, flags as true and false instead of 1 and 0. As a `part`, a row saved within its
 * parent isn't asked about separately.
 */
const valueTable = (kind: Kind, more: Partial<EntityDeclaration> = {}) =>
  entity({
    plural: `atributos${kind}`,
    singular: `atributos${kind}`,
    columns: {},
    open: true,
    part: true,
    ...more,
  });

export const atributosVehiculo = valueTable('Vehiculo');
export const atributosConductor = valueTable('Conductor');
/**
 * A signed-in user who isn't staff gets the stored usaTarifas back, or false on a new row,
 * whatever was sent.
 */
export const atributosCliente = valueTable('Cliente', {
  // Who pays by tariff the staff decide; a booking only repeats it.
  saving: (values, before, { user, path }) =>
    user && !isStaff(user) && !path.startsWith('servicio')
      ? { ...values, usaTarifas: before?.['usaTarifas'] ?? false }
      : values,
});
export const atributosPersona = valueTable('Persona');
export const atributosZona = valueTable('Zona');
