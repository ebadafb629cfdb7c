/*
 * Supplies texts in two independent ways: a fixed table for what the client's dictionaries lack,
 * and a reader that flattens one of those dictionaries from disk. In the table, attributes and
 * payment methods get their Spanish name twice, as key and as Spanish text, so 'Plazas' becomes
 * the row 'Plazas', 'Plazas', 'Places', 'Seats'. Renaming one therefore changes its key too. Marks
 * such as `{{nombre}}` stay in the texts, as nothing here fills them in.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/** The catalogue's attributes carry their Spanish names, which are the keys of the other languages' texts. */
const ATTRIBUTES: readonly (readonly [string, string, string])[] = [
  ['Plazas', 'Places', 'Seats'],
  ['Aire acondicionado', 'Aire condicionat', 'Air conditioning'],
  ['Adaptado a silla de ruedas', 'Adaptat per a cadira de rodes', 'Wheelchair accessible'],
  ['Silla infantil', 'Cadireta infantil', 'Child seat'],
  ['Admite mascotas', 'Admet mascotes', 'Pets allowed'],
  ['Eléctrico', 'Elèctric', 'Electric'],
  ['Maletero grande', 'Maleter gran', 'Large boot'],
  ['Wifi a bordo', 'Wifi a bord', 'Wi-Fi on board'],
  ['Modelo', 'Model', 'Model'],
  ['Próxima ITV', 'Pròxima ITV', 'Next roadworthiness test'],
  ['Habla inglés', 'Parla anglès', 'Speaks English'],
  ['Habla francés', 'Parla francès', 'Speaks French'],
  ['Primeros auxilios', 'Primers auxilis', 'First aid'],
  ['No fumador', 'No fumador', 'Non-smoker'],
  ['Años de experiencia', "Anys d'experiència", 'Years of experience'],
  ['Abonado: usa tarifas', 'Abonat: fa servir tarifes', 'Subscriber: uses tariffs'],
  ['Requiere albarán', 'Requereix albarà', 'Needs a delivery note'],
  ['Cliente preferente', 'Client preferent', 'Preferred customer'],
  ['Movilidad reducida', 'Mobilitat reduïda', 'Reduced mobility'],
  ['Viaja con mascota', 'Viatja amb mascota', 'Travels with a pet'],
  ['Menor no acompañado', 'Menor no acompanyat', 'Unaccompanied minor'],
  ['Zona de bajas emisiones', 'Zona de baixes emissions', 'Low-emission zone'],
];

/** Likewise the payment methods. */
const PAYMENTS: typeof ATTRIBUTES = [
  ['Efectivo', 'Efectiu', 'Cash'],
  ['Transferencia', 'Transferència', 'Bank transfer'],
  ['Domiciliado', 'Domiciliat', 'Direct debit'],
  ['Giro', 'Gir', 'Bank draft'],
  ['TPV', 'TPV', 'Card terminal'],
  ['Pasarela de pago', 'Passarel·la de pagament', 'Payment gateway'],
];

/** Texts that only the back-end knows: key, then Spanish, Catalan and English. */
export const SERVER_TEXTS: readonly (readonly [string, string, string, string])[] = [
  ['cupones.aeropuerto', 'Viaje al aeropuerto', "Viatge a l'aeroport", 'Airport service'],
  [
    'cupones.aeropuertoDesc',
    '3 € menos al ir o volver del aeropuerto',
    "3 € menys en anar o tornar de l'aeroport",
    '€3 off to or from the airport',
  ],
  [
    'cupones.fidelidadDesc',
    'Por viajar a menudo con nosotros',
    'Per viatjar sovint amb nosaltres',
    'For travelling with us often',
  ],
  ['cupones.fiesta', 'Fiesta mayor', 'Festa major', 'Town festival'],
  [
    'cupones.fiestaDesc',
    'Vuelva a casa con descuento',
    'Torneu a casa amb descompte',
    'Get home at a discount',
  ],
  ['cupones.noche', 'Nocturno', 'Nocturn', 'Night'],
  [
    'cupones.nocheDesc',
    'Para los viajes de madrugada',
    'Per als viatges de matinada',
    'For services in the small hours',
  ],
  ['cupones.verano', 'Verano', 'Estiu', 'Summer'],
  ['cupones.veranoDesc', 'Descuento de verano', "Descompte d'estiu", 'Summer discount'],
  ['listSettings.vistaLista', 'Lista', 'Llista', 'List'],
  ['listSettings.vistaTabla', 'Tabla', 'Taula', 'Table'],
  ['listSettings.contacto', 'Correo y teléfonos', 'Correu i telèfons', 'Email and phones'],
  ['listSettings.bloqueados', 'Usuarios bloqueados', 'Usuaris bloquejats', 'Banned users'],
  ['listSettings.infoBloqueados', 'Bloqueados', 'Bloquejats', 'Banned'],
  ['listSettings.vistaTarjetas', 'Tarjetas', 'Targetes', 'Cards'],
  ['listSettings.numero', 'Número', 'Número', 'Number'],
  ['listSettings.estado', 'Estado', 'Estat', 'Status'],
  ['listSettings.diaRecogida', 'Día de recogida', 'Dia de recollida', 'Pick-up day'],
  ['listSettings.cancelado', 'Cancelado', 'Cancel·lat', 'Cancelled'],
  ['listSettings.sinPagar', 'Realizados sin pagar', 'Fets sense pagar', 'Done, not paid'],
  ['listSettings.infoSinPagar', 'sin pagar', 'sense pagar', 'not paid'],
  ['listSettings.facturables', 'Pendientes de facturar', 'Pendents de facturar', 'To be billed'],
  ['listSettings.infoFacturables', 'pendientes de facturar', 'pendents de facturar', 'to be billed'],
  ['listSettings.mesActual', 'Mes actual', 'Mes actual', 'This month'],
  ['listSettings.ultimos30Dias', 'Últimos 30 días', 'Últims 30 dies', 'Last 30 days'],
  ['listSettings.infoUltimos30Dias', 'de los últimos 30 días', 'dels últims 30 dies', 'of the last 30 days'],
  ['listSettings.infoMesActual', 'del mes actual', 'del mes actual', 'of this month'],
  [
    'notification.ALERTA_NUEVO_CONDUCTOR',
    'Nuevo conductor: {{nombre}}',
    'Nou conductor: {{nombre}}',
    'New driver: {{nombre}}',
  ],
  [
    'notification.ALERTA_CONDUCTOR_VALIDADO',
    'Conductor validado: {{nombre}}',
    'Conductor validat: {{nombre}}',
    'Driver validated: {{nombre}}',
  ],
  [
    'notification.ALERTA_NUEVA_EMPRESA',
    'Nueva empresa cliente: {{empresa}}',
    'Nova empresa client: {{empresa}}',
    'New customer company: {{empresa}}',
  ],
  [
    'notification.ALERTA_NUEVO_DISPOSITIVO',
    'Nuevo dispositivo: {{nombre}}',
    'Nou dispositiu: {{nombre}}',
    'New device: {{nombre}}',
  ],
  [
    'notification.ALERTA_NUEVO_CUPON',
    'Tiene un nuevo cupón de descuento',
    'Teniu un cupó de descompte nou',
    'You have a new discount coupon',
  ],
  [
    'notification.ALERTA_VINCULACION_EMPRESA',
    'Se ha vinculado a {{empresa}}',
    'Us heu vinculat a {{empresa}}',
    'You are now linked to {{empresa}}',
  ],
  ['listSettings.sinValidar', 'Sin validar', 'Sense validar', 'Not validated'],
  ...[...ATTRIBUTES, ...PAYMENTS].map(([name, ...others]) => [name, name, ...others] as const),
];

/**
 * Resolved from the folder of this module, two levels up, so it does not depend on the directory
 * in which the process was started. Moving the module to another depth means changing this path.
 */
const FOLDER = join(import.meta.dirname, '../../assets/i18n');

/** The client's own dictionary of a language, flat: `buttons.save` → "Guardar". */
export function clientTexts(isoCode: string): Map<string, string> {
  // A new map for each call, and the file is read again each time: callers may change what they
  // get, but one that needs it often should keep it.
  const texts = new Map<string, string>();
  const file = join(FOLDER, `${isoCode}.json`);
  // Walks the nested record depth first and adds to `texts`. `path` is either empty or ends with a
  // dot, so it can be put straight before a name. For `{ buttons: { save: 'Guardar' } }` the first
  // call finds an object and goes on with 'buttons.', and the second sets 'buttons.save'.
  const visit = (record: object, path: string) => {
    // Two routes to the same flat key, such as a name that contains a dot and a nested record,
    // would leave the text that comes later in the file.
    for (const [name, value] of Object.entries(record)) {
      // An empty string is a text too and is kept. The truth test in the other branch is for null,
      // whose type is also 'object' and on which `Object.entries` would throw. Numbers and
      // booleans are left out, while an array is walked like a record, with keys such as 'days.0'.
      if (typeof value === 'string') texts.set(path + name, value);
      else if (value && typeof value === 'object') visit(value as object, `${path}${name}.`);
    }
  };
  // A language without a file gives an empty map and no error, but a file that is not valid JSON
  // throws from here. The cast checks nothing at run time: the top of the file has to be an
  // object. Reading is synchronous, so the map is complete when it is returned.
  if (existsSync(file)) visit(JSON.parse(readFileSync(file, 'utf8')) as object, '');
  return texts;
}
