/*
 * Translates the Spanish text of a refusal into Catalan or English, with that text itself as the
 * key. The rows of this module and those of `USED` form one list, which is indexed twice at load:
 * by exact text, and as patterns for the rows with placeholders. `refusalIn` tries the exact text
 * first, then the patterns in list order, and otherwise gives the message back. A Spanish wording
 * must therefore match what is thrown to the letter; a change on one side only leaves the message
 * in Spanish.
 */
import { USED } from './uses.ts';

/**
 * What people are refused with at work: in Spanish, as it is thrown, then in Catalan and English. "$0" and "$1" stand
 * for what differs.
 */
const REFUSALS: readonly (readonly [string, string, string])[] = [
  ...USED,
  // Rights
  ['No se ha encontrado el registro.', "No s'ha trobat el registre.", 'The record was not found.'],
  [
    "No tiene permisos para crear filas en la entidad '$0'.",
    "No teniu permisos per crear files a l'entitat '$0'.",
    "You do not have permission to create rows in the entity '$0'.",
  ],
  [
    "No tiene permisos para actualizar filas de la entidad '$0'.",
    "No teniu permisos per actualitzar files de l'entitat '$0'.",
    "You do not have permission to update rows of the entity '$0'.",
  ],
  [
    "No tiene permisos para eliminar filas de la entidad '$0'.",
    "No teniu permisos per eliminar files de l'entitat '$0'.",
    "You do not have permission to delete rows of the entity '$0'.",
  ],
  [
    "No tiene permisos para establecer el campo '$0'.",
    "No teniu permisos per establir el camp '$0'.",
    "You do not have permission to set the field '$0'.",
  ],
  [
    "Se requiere un valor para el campo '$0'.",
    "Cal un valor per al camp '$0'.",
    "The field '$0' needs a value.",
  ],
  ['Es necesario iniciar la sesión.', 'Cal iniciar la sessió.', 'You need to sign in.'],
  [
    'Es necesario validar este dispositivo.',
    'Cal validar aquest dispositiu.',
    'This device has to be validated.',
  ],
  ['La sesión no es válida.', 'La sessió no és vàlida.', 'The session is not valid.'],
  [
    'Esta cuenta está bloqueada hasta el $0.',
    'Aquest compte està bloquejat fins al $0.',
    'This account is banned until $0.',
  ],

  // Booking
  ['Indique la fecha de recogida.', 'Indiqueu la data de recollida.', 'Enter the pick-up date.'],
  [
    'La fecha de recogida ya ha pasado.',
    'La data de recollida ja ha passat.',
    'The pick-up date has passed.',
  ],
  [
    'Reserve con $0 minutos de antelación como mínimo. Si lo necesita antes, solicite un taxi.',
    'Reserveu amb $0 minuts d’antelació com a mínim. Si el necessiteu abans, sol·liciteu un taxi.',
    'Book at least $0 minutes ahead. If you need a taxi sooner, request one at once.',
  ],
  [
    'No se ha podido situar esta dirección en el mapa.',
    "No s'ha pogut situar aquesta adreça al mapa.",
    'This address could not be found on the map.',
  ],
  ['No se ha encontrado el lugar.', "No s'ha trobat el lloc.", 'The place was not found.'],
  [
    'La flota no acepta servicios en esta zona. Elija otra recogida u otro destino.',
    'La flota no accepta serveis en aquesta zona. Trieu una altra recollida o una altra destinació.',
    'The fleet takes no services in this zone. Choose another pick-up or destination.',
  ],
  [
    'La flota no recoge en esta población. Elija otro punto de recogida.',
    'La flota no recull en aquesta població. Trieu un altre punt de recollida.',
    'The fleet does not pick up in this town. Choose another pick-up point.',
  ],
  [
    'No se aceptan servicios con recogida en esta población. Elija otro punto de recogida.',
    "No s'accepten serveis amb recollida en aquesta població. Trieu un altre punt de recollida.",
    'No services are taken with a pick-up in this town. Choose another pick-up point.',
  ],
  [
    'No se aceptan reservas entre estas dos poblaciones.',
    "No s'accepten reserves entre aquestes dues poblacions.",
    'No bookings are taken between these two towns.',
  ],
  [
    'La flota no acepta reservas hasta el $0 a las $1.',
    'La flota no accepta reserves fins al $0 a les $1.',
    'The fleet takes no bookings until $0 at $1.',
  ],
  [
    'La flota no acepta solicitudes hasta el $0 a las $1.',
    'La flota no accepta sol·licituds fins al $0 a les $1.',
    'The fleet takes no requests until $0 at $1.',
  ],
  [
    'La flota no acepta reservas de $0 a $1.',
    'La flota no accepta reserves de $0 a $1.',
    'The fleet takes no bookings from $0 to $1.',
  ],
  [
    'La flota no acepta solicitudes de $0 a $1.',
    'La flota no accepta sol·licituds de $0 a $1.',
    'The fleet takes no requests from $0 to $1.',
  ],

  // Trips
  ['No se ha encontrado el servicio.', "No s'ha trobat el servei.", 'The service was not found.'],
  ['No se ha encontrado la prestación.', "No s'ha trobat la prestació.", 'The vehicle was not found.'],
  ['No se ha encontrado el conductor.', "No s'ha trobat el conductor.", 'The driver was not found.'],
  [
    'El servicio ha cambiado: esta acción ya no es posible.',
    'El servei ha canviat: aquesta acció ja no és possible.',
    'The service has changed: this is no longer possible.',
  ],
  ...[
    ['pendiente', 'pendent', 'pending'],
    ['confirmada', 'confirmada', 'confirmed'],
    ['asignada', 'assignada', 'assigned'],
    ['aceptada', 'acceptada', 'accepted'],
    ['en camino', 'de camí', 'on the way'],
    ['llegando', 'arribant', 'arriving'],
    ['esperando', 'esperant', 'waiting'],
    ['en curso', 'en curs', 'under way'],
    ['realizada', 'feta', 'done'],
    ['anulada', 'anul·lada', 'cancelled'],
  ].map(
    ([es, ca, en]) =>
      [
        `No se puede realizar esta acción: la prestación está ${es}.`,
        `No es pot fer aquesta acció: la prestació està ${ca}.`,
        `This cannot be done: the vehicle is ${en}.`,
      ] as const,
  ),
  [
    'Esta prestación ya no forma parte del servicio.',
    'Aquesta prestació ja no forma part del servei.',
    'This vehicle is no longer part of the service.',
  ],
  [
    'Indique el conductor que realizará el servicio.',
    'Indiqueu el conductor que farà el servei.',
    'Choose the driver who will carry out the service.',
  ],
  [
    'Este servicio está en marcha: cancélelo.',
    'Aquest servei està en marxa: cancel·leu-lo.',
    'This service is under way: cancel it.',
  ],
  [
    'Este servicio ya está cancelado.',
    'Aquest servei ja està cancel·lat.',
    'This service is already cancelled.',
  ],
  [
    'Solo se puede recuperar un servicio cancelado.',
    'Només es pot recuperar un servei cancel·lat.',
    'Only a cancelled service can be restored.',
  ],
  [
    'Esta reserva ya no está pendiente.',
    'Aquesta reserva ja no està pendent.',
    'This booking is no longer pending.',
  ],
  ['Añada antes alguna oferta.', 'Afegiu abans alguna oferta.', 'Add a bid first.'],
  [
    'Esta flota ya tiene el servicio.',
    'Aquesta flota ja té el servei.',
    'This fleet has the service already.',
  ],
  [
    'No hay ninguna derivación definida con esta flota.',
    'No hi ha cap derivació definida amb aquesta flota.',
    'No transfer has been agreed with this fleet.',
  ],
  [
    'Indique la flota que realizará el servicio.',
    'Indiqueu la flota que farà el servei.',
    'Choose the fleet that will carry out the service.',
  ],
  [
    'Indique la flota receptora de la derivación.',
    'Indiqueu la flota receptora de la derivació.',
    'Choose the fleet that receives the transfer.',
  ],

  [
    'La forma de la zona no es válida.',
    'La forma de la zona no és vàlida.',
    'The shape of the zone is not valid.',
  ],
  [
    'No existe este código de referido.',
    'No existeix aquest codi de referit.',
    'There is no such referral code.',
  ],
  [
    'No existe ningún proveedor con este código de referido.',
    'No hi ha cap proveïdor amb aquest codi de referit.',
    'No provider has this referral code.',
  ],

  [
    'Este servicio ya tiene taxi: la recogida no se puede cambiar.',
    "Aquest servei ja té taxi: no se'n pot canviar la recollida.",
    'This service already has a taxi: its pickup cannot be changed.',
  ],
  [
    'Este conductor ya lleva otro vehículo de este servicio.',
    "Aquest conductor ja porta un altre vehicle d'aquest servei.",
    'This driver already has another vehicle of this service.',
  ],

  // Money
  [
    'Este servicio ya está pagado o facturado: no se puede cambiar el cliente.',
    "Aquest servei ja està pagat o facturat: no se'n pot canviar el client.",
    'This service is already paid or invoiced: its client cannot be changed.',
  ],
  [
    'Este servicio ya está pagado o facturado: no se puede cambiar el importe.',
    "Aquest servei ja està pagat o facturat: no se'n pot canviar l'import.",
    'This service is already paid or invoiced: its amount cannot be changed.',
  ],
  [
    'Este servicio ya está pagado o facturado: no se puede eliminar.',
    'Aquest servei ja està pagat o facturat: no es pot eliminar.',
    'This service is already paid or invoiced: it cannot be deleted.',
  ],
  ['Esta prestación ya está pagada.', 'Aquesta prestació ja està pagada.', 'This vehicle is already paid.'],
  [
    'Este servicio ya está presupuestado.',
    'Aquest servei ja està pressupostat.',
    'This service already has a budget.',
  ],
  ['No se ha encontrado el presupuesto.', "No s'ha trobat el pressupost.", 'The budget was not found.'],
  [
    'El presupuesto ha cambiado mientras tanto: compruebe su estado.',
    "El pressupost ha canviat mentrestant: comproveu-ne l'estat.",
    'The budget has changed in the meantime: check its status.',
  ],
  [
    'Solo se puede eliminar un presupuesto pendiente.',
    'Només es pot eliminar un pressupost pendent.',
    'Only a pending budget can be deleted.',
  ],
  [
    'Un presupuesto se crea desde su servicio.',
    'Un pressupost es crea des del seu servei.',
    'A budget is made from its service.',
  ],
  [
    'Este servicio ya está facturado.',
    'Aquest servei ja està facturat.',
    'This service is already invoiced.',
  ],
  [
    'Un servicio se factura una sola vez.',
    'Un servei es factura una sola vegada.',
    'A service is invoiced only once.',
  ],
  [
    'La factura ya está emitida: sus líneas no cambian.',
    'La factura ja està emesa: les seves línies no canvien.',
    'The invoice has been issued: its lines no longer change.',
  ],
  [
    'Una factura emitida no se puede eliminar.',
    'Una factura emesa no es pot eliminar.',
    'An issued invoice cannot be deleted.',
  ],
  [
    'Ya existe una factura con el número $0.',
    'Ja hi ha una factura amb el número $0.',
    'There is already an invoice with the number $0.',
  ],
  ['No se ha encontrado la tarjeta.', "No s'ha trobat la targeta.", 'The card was not found.'],
  ['La comisión va del 0 al 100 %.', 'La comissió va del 0 al 100 %.', 'A commission is from 0 to 100%.'],
];

/**
 * From the Spanish text to the pair of Catalan and English, in that order, which `refusalIn`
 * relies on for its index. Should two rows have the same Spanish text, the later one wins here, so
 * a row of this module would replace one from `USED`, which is spread first.
 */
const KNOWN = new Map(REFUSALS.map(([es, ...others]) => [es, others]));
/**
 * Only rows with a placeholder need a pattern, because their thrown text has values in it and is
 * not found by exact lookup. The list keeps the order of the rows, and the first pattern that
 * matches decides, so a row with wider wording belongs after a narrower one that it would also
 * match.
 */
const OPEN = REFUSALS.filter(([es]) => es.includes('$')).map(([es, ...others]) => {
  // Turns the Spanish text into the source of a regular expression. Escaping has to come first, or
  // the parentheses of the groups would be escaped too. Dots and parentheses are the only
  // characters escaped, so a row with a placeholder has to do without others that mean something
  // in a pattern, such as `?` or `+`. 'hasta el $0 a las $1.' becomes 'hasta el (.+?) a las
  // (.+?)\.'. Groups count by position and not by their digit, so in Spanish `$0` must stand
  // before `$1`.
  const literal = es.replace(/[.()]/g, '\\$&').replace(/\$\d/g, '(.+?)');
  // The anchors make the pattern cover the whole message. They also stretch the last lazy group as
  // far as needed: in a ban until '1.5.', with the final dot closing the sentence, the value is
  // '1.5' and not '1'.
  return { pattern: new RegExp(`^${literal}$`), others };
});

/** A refusal in somebody's language. What has no other text stays: a dictionary's key, or a fleet's own words. */
export function refusalIn(idLang: unknown, message: string): string {
  // Turns the language id into an index of the pair: 2, Catalan, becomes 0 and 3, English, becomes
  // 1. Spanish, 1, becomes -1, and an undefined id becomes NaN; neither finds an entry. An id that
  // arrives as the string '3' works as well.
  const language = Number(idLang) - 2;
  // Undefined for an unknown message as well as for a language without a text, so the next line
  // has to tell the cases apart.
  const text = KNOWN.get(message)?.[language];
  // Leaves with the translation, or with the message itself when the language is Spanish or not a
  // number. The negated comparison matters: NaN fails `language >= 0` and is caught here, whereas
  // `language < 0` would let it through to the patterns.
  if (text || !(language >= 0)) return text ?? message;
  // Tried only after the exact lookup has failed, since it runs one expression after another until
  // one fits.
  for (const { pattern, others } of OPEN) {
    // Drops the full match and keeps the captured values, so that index 0 is `$0`. Without a match
    // it is undefined and the loop goes on. A group needs at least one character, so a message
    // thrown with an empty value matches no row and stays as it is.
    const values = pattern.exec(message)?.slice(1);
    // 'La flota no acepta reservas de 10:00 a 12:00.' captures '10:00' and '12:00' and gives 'The
    // fleet takes no bookings from 10:00 to 12:00.' Here the digit picks the value, so a
    // translation may use the placeholders in another order, but only those that the Spanish has.
    // Since a function does the replacing, a `$` inside a value is copied literally. A language
    // beyond the pair, such as id 4, has no text and falls back to the message.
    if (values) return others[language]?.replace(/\$(\d)/g, (_, at: string) => values[Number(at)]) ?? message;
  }
  return message;
}
