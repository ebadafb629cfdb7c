/** What keeps a row from being deleted: one of them and several, in Spanish, Catalan and English. */
const USES: Readonly<Record<string, readonly (readonly [one: string, several: string])[]>> = {
  servicios: [
    ['viaje pendiente', 'viajes pendientes'],
    ['viatge pendent', 'viatges pendents'],
    ['pending trip', 'pending trips'],
  ],
  presupuestos: [
    ['presupuesto pendiente', 'presupuestos pendientes'],
    ['pressupost pendent', 'pressupostos pendents'],
    ['pending quote', 'pending quotes'],
  ],
  facturas: [
    ['factura pendiente', 'facturas pendientes'],
    ['factura pendent', 'factures pendents'],
    ['pending invoice', 'pending invoices'],
  ],
  detallesFactura: [
    ['línea de factura', 'líneas de factura'],
    ['línia de factura', 'línies de factura'],
    ['invoice line', 'invoice lines'],
  ],
  comisiones: [
    ['comisión', 'comisiones'],
    ['comissió', 'comissions'],
    ['commission', 'commissions'],
  ],
  proveedores: [
    ['conductor', 'conductores'],
    ['conductor', 'conductors'],
    ['driver', 'drivers'],
  ],
  vehiculos: [
    ['vehículo', 'vehículos'],
    ['vehicle', 'vehicles'],
    ['vehicle', 'vehicles'],
  ],
  users: [
    ['usuario', 'usuarios'],
    ['usuari', 'usuaris'],
    ['user', 'users'],
  ],
  clientes: [
    ['cliente', 'clientes'],
    ['client', 'clients'],
    ['client', 'clients'],
  ],
  personas: [
    ['pasajero', 'pasajeros'],
    ['passatger', 'passatgers'],
    ['passenger', 'passengers'],
  ],
  empresas: [
    ['empresa', 'empresas'],
    ['empresa', 'empreses'],
    ['company', 'companies'],
  ],
  flotas: [
    ['flota', 'flotas'],
    ['flota', 'flotes'],
    ['fleet', 'fleets'],
  ],
  roles: [
    ['rol por debajo', 'roles por debajo'],
    ['rol per sota', 'rols per sota'],
    ['role below it', 'roles below it'],
  ],
  tarifas: [
    ['tarifa', 'tarifas'],
    ['tarifa', 'tarifes'],
    ['tariff', 'tariffs'],
  ],
  preciosTarifa: [
    ['precio', 'precios'],
    ['preu', 'preus'],
    ['price', 'prices'],
  ],
  zonasReglas: [
    ['regla de zona', 'reglas de zona'],
    ['regla de zona', 'regles de zona'],
    ['zone rule', 'zone rules'],
  ],
  cuponesUsers: [
    ['cupón entregado', 'cupones entregados'],
    ['cupó lliurat', 'cupons lliurats'],
    ['coupon handed out', 'coupons handed out'],
  ],
};
/**
 * Stands in for a plural that `USES` doesn't know, so a refusal always has words. Its languages
 * keep the same order as there, because `sentence` picks them by index.
 */
const RECORDS = [
  ['registro que lo usa', 'registros que lo usan'],
  ['registre que el fa servir', 'registres que el fan servir'],
  ['record that uses it', 'records that use it'],
] as const;
/**
 * These plurals borrow the wording of trips: two uses in `prestaciones` read "Tiene 2 viajes
 * pendientes." They need no sentences of their own in `USED`, as those of `servicios` are the
 * same.
 */
const ALIASES: Readonly<Record<string, string>> = { prestaciones: 'servicios', pasajeros: 'servicios' };

/**
 * Indexed by language like the names: 0 is Spanish, 1 Catalan, 2 English.
 */
const HAS = ['Tiene', 'Té', 'It has'];
/**
 * Only the number 1 takes the singular; `count !== 1` becomes index 0 for it and 1 for the rest.
 * So 0 reads as several, and so does the text `$0`, which gives the pattern "It has $0 pending
 * invoices."
 */
const sentence = (language: number, count: number | string, names: (typeof USES)[string]) =>
  `${HAS[language]} ${count} ${names[language][Number(count !== 1)]}.`;

/**
 * Always in Spanish; `USED` holds the same sentence first in each triple, beside its translations.
 * The alias is resolved before the wording is looked up: `facturas` with 1 gives "Tiene 1 factura
 * pendiente.", and a plural without an entry gives "Tiene 3 registros que lo usan." for 3.
 */
export const usedBy = (plural: string, count: number): string =>
  sentence(0, count, USES[ALIASES[plural] ?? plural] ?? RECORDS);

/** Every such refusal with its translations. */
export const USED = [...Object.values(USES), RECORDS].flatMap((names) =>
  [1, '$0'].map((count) => [0, 1, 2].map((language) => sentence(language, count, names))),
) as [string, string, string][];
