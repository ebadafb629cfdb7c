/*
 * Turns a topic and a language id into a piece of help HTML. There are two sources: TOPICS, with a
 * title and text pair per language, and one record of ready-made HTML for each language. helpOn
 * looks in TOPICS first and wraps the pair it finds in a heading and a paragraph; otherwise it
 * takes the entry from the record of the chosen language, and at last that record's 'other'. Both
 * sources rest on the same ids, 1 Spanish, 2 Catalan and 3 English, and both fall back to Spanish
 * for an unknown id.
 */
import { TOPICS } from './help-topics.ts';

/**
 * Any string is accepted as a key, so the compiler doesn't check that the three languages cover
 * the same topics. A topic left out of one of them compiles and shows that language's 'other' text
 * instead. The 'other' entry itself is just as unchecked, yet each record needs it, because helpOn
 * returns it as the last resort.
 */
type Texts = Readonly<Record<string, string>>;

/**
 * Also serves as the default for language ids that HELP doesn't know. The line breaks and
 * indentation inside the template strings are part of the value; HTML collapses them in paragraphs
 * but not inside <pre>, so each mermaid diagram stays on one line with its tag. The hasPermission
 * attribute is plain text here: helpOn returns it untouched, and hiding the paragraph is up to
 * whoever renders the HTML.
 */
const es: Texts = {
  app: `<h3>Primeros pasos</h3><p>Desde el inicio se llega a todo lo que su perfil permite. El menú de la izquierda
    repite los accesos más usados.</p><ul><li><b>Reservas</b>: servicios para otro momento.</li>
    <li><b>Listado de servicios</b>: lo que está en marcha.</li></ul>`,
  usuarios: `<h3>Usuarios</h3><p>Escriba una o varias palabras: se buscan en el nombre, el correo, los teléfonos y el
    rol, sin distinguir acentos. Pulse <b>Intro</b> para buscar entre todos los usuarios.</p>
    <p hasPermission="users.canBan">Puede bloquear una cuenta desde su ficha.</p>`,
  'ficha-usuario': `<h3>Ficha de usuario</h3><p>El escudo verde indica que el dato está validado. Al cambiar el teléfono
    o el correo hay que validarlo de nuevo.</p>`,
  'cuenta-usuario': `<h3>Su cuenta</h3><p>Mantenga al día su teléfono: los avisos del taxi llegan a ese número.</p>`,
  validation: `<h3>Validación</h3><p>Pida un PIN y escríbalo antes de que caduque. Si no lo recibe, espere a que acabe la
    cuenta atrás y pida otro.</p>`,
  areas: `<h3>Áreas</h3><p>Un área agrupa poblaciones. Las flotas vinculadas trabajan en todas ellas.</p>`,
  flotas: `<h3>Flotas</h3><p>Una flota tiene conductores, vehículos, zonas y tarifas propios.</p>
    <pre class="mermaid">graph LR; Empresa-->Flota; Flota-->Conductores; Flota-->Vehículos</pre>`,
  'ficha-flota': `<h3>Ficha de flota</h3><p>Las comisiones se aplican a los servicios derivados y liberados.</p>`,
  poblaciones: `<h3>Poblaciones</h3><p>El alias, de cinco letras como máximo, se muestra junto al nombre.</p>`,
  notificaciones: `<h3>Notificaciones</h3><p>Al tocar una notificación se abre el registro del que habla.</p>`,
  clientes: `<h3>Clientes</h3><p>Escriba una o varias palabras del nombre, el código, el NIF, el correo o el teléfono. Los
    iconos dicen qué es cada cliente y qué vehículo o conductor necesita.</p>`,
  'ficha-cliente': `<h3>Ficha del cliente</h3><p>El código de referido vincula la empresa a una flota. Con pago demorado se
    factura por periodos; con facturación automática, también servicio a servicio.</p><p>Los administradores de la empresa
    editan sus datos y vinculan a sus usuarios; las condiciones las fija la flota.</p>`,
  'mis-datos-facturacion': `<h3>Datos de facturación</h3><p>Sus facturas van a nombre de estas empresas y a su correo.</p>`,
  'ficha-proveedor': `<h3>Ficha del proveedor</h3><p>Cuotas, reparto de comisiones y periodo se aplican a partir de la
    próxima factura.</p>`,
  'reservar-vehiculo': `<h3>Quién viaja</h3><p>Con las flechas se recorren las preguntas; una letra lleva al requisito que
    empieza por ella y el espacio lo marca. <b>Intro</b> sigue adelante. Lo que se escribe sobre <b>Siguiente</b> ya es la
    dirección.</p>`,
  'reservar-recorrido': `<h3>De dónde a dónde</h3><p>Escriba directamente sobre una dirección para buscar otra. Con la flecha
    abajo se entra en la lista e <b>Intro</b> la elige. También puede pulsar en el mapa.</p>`,
  'reservar-confirmacion': `<h3>Cuándo y por cuánto</h3><p>Escriba la fecha y la hora seguidas: <b>14/6 1830</b>. El precio
    aparece cuando la flota acepta la fecha.</p>`,
  other: '<p>Todavía no hay ayuda escrita para esta pantalla.</p>',
};

/**
 * Keys are identifiers shared with the Spanish record and stay untranslated; only the values
 * change. A topic missing here would give the Catalan 'other' text, not the Spanish help, since
 * helpOn doesn't cross from one record to another. In the diagram, Flota has to be spelled alike
 * each time, because mermaid joins the arrows into one node by that name. Backticks let the many
 * apostrophes stand unescaped, but a backtick or a dollar sign with an opening brace in the text
 * would need escaping.
 */
const ca: Texts = {
  app: `<h3>Primers passos</h3><p>Des de l'inici s'arriba a tot el que el vostre perfil permet. El menú de l'esquerra
    repeteix els accessos més habituals.</p><ul><li><b>Reserves</b>: serveis per a un altre moment.</li>
    <li><b>Llista de serveis</b>: el que està en marxa.</li></ul>`,
  usuarios: `<h3>Usuaris</h3><p>Escriviu una o més paraules: se cerquen en el nom, el correu, els telèfons i el rol, sense
    distingir accents. Premeu <b>Retorn</b> per cercar entre tots els usuaris.</p>
    <p hasPermission="users.canBan">Podeu bloquejar un compte des de la seva fitxa.</p>`,
  'ficha-usuario': `<h3>Fitxa de l'usuari</h3><p>L'escut verd indica que la dada està validada. Si canvieu el telèfon o el
    correu, cal validar-los de nou.</p>`,
  'cuenta-usuario': `<h3>El vostre compte</h3><p>Manteniu al dia el telèfon: els avisos del taxi arriben a aquest
    número.</p>`,
  validation: `<h3>Validació</h3><p>Demaneu un PIN i escriviu-lo abans que caduqui. Si no el rebeu, espereu que s'acabi el
    compte enrere i demaneu-ne un altre.</p>`,
  areas: `<h3>Àrees</h3><p>Una àrea agrupa poblacions. Les flotes vinculades treballen a totes.</p>`,
  flotas: `<h3>Flotes</h3><p>Una flota té conductors, vehicles, zones i tarifes propis.</p>
    <pre class="mermaid">graph LR; Empresa-->Flota; Flota-->Conductors; Flota-->Vehicles</pre>`,
  'ficha-flota': `<h3>Fitxa de la flota</h3><p>Les comissions s'apliquen als serveis derivats i alliberats.</p>`,
  poblaciones: `<h3>Poblacions</h3><p>L'àlies, de cinc lletres com a màxim, es mostra al costat del nom.</p>`,
  notificaciones: `<h3>Notificacions</h3><p>En tocar una notificació s'obre el registre de què parla.</p>`,
  clientes: `<h3>Clients</h3><p>Escriviu una o més paraules del nom, el codi, el NIF, el correu o el telèfon. Les icones
    diuen què és cada client i quin vehicle o conductor necessita.</p>`,
  'ficha-cliente': `<h3>Fitxa del client</h3><p>El codi de referit vincula l'empresa a una flota. Amb pagament ajornat es
    factura per períodes; amb facturació automàtica, també servei a servei.</p><p>Els administradors de l'empresa n'editen
    les dades i en vinculen els usuaris; les condicions les fixa la flota.</p>`,
  'mis-datos-facturacion': `<h3>Dades de facturació</h3><p>Les vostres factures van a nom d'aquestes empreses i al seu
    correu.</p>`,
  'ficha-proveedor': `<h3>Fitxa del proveïdor</h3><p>Quotes, repartiment de comissions i període s'apliquen a partir de la
    propera factura.</p>`,
  'reservar-vehiculo': `<h3>Qui viatja</h3><p>Amb les fletxes es recorren les preguntes; una lletra porta al requisit que hi
    comença i l'espai el marca. <b>Retorn</b> continua. El que s'escriu sobre <b>Següent</b> ja és l'adreça.</p>`,
  'reservar-recorrido': `<h3>D'on a on</h3><p>Escriviu directament sobre una adreça per cercar-ne una altra. Amb la fletxa
    avall s'entra a la llista i <b>Retorn</b> la tria. També podeu prémer al mapa.</p>`,
  'reservar-confirmacion': `<h3>Quan i per quant</h3><p>Escriviu la data i l'hora seguides: <b>14/6 1830</b>. El preu apareix
    quan la flota accepta la data.</p>`,
  other: '<p>Encara no hi ha ajuda escrita per a aquesta pantalla.</p>',
};

/**
 * Has the same keys as the other two records, so a new topic goes into all three, or into TOPICS
 * instead. The value of hasPermission is the same in each language, as it names a permission and
 * is not text to translate.
 */
const en: Texts = {
  app: `<h3>First steps</h3><p>The dashboard leads to everything that your profile allows. The menu on the left repeats
    what is used most.</p><ul><li><b>Bookings</b>: trips for another time.</li>
    <li><b>List of trips</b>: what is under way.</li></ul>`,
  usuarios: `<h3>Users</h3><p>Type one or more words: they are looked up in the name, the email, the phones and the role,
    with or without accents. Press <b>Enter</b> to search among all users.</p>
    <p hasPermission="users.canBan">You can ban an account from its record.</p>`,
  'ficha-usuario': `<h3>User record</h3><p>A green shield means that the phone or the email has been validated. Whoever
    changes one has to validate it again.</p>`,
  'cuenta-usuario': `<h3>Your account</h3><p>Keep your phone up to date: news about your taxi goes to that number.</p>`,
  validation: `<h3>Validation</h3><p>Ask for a PIN and type it before it expires. If it doesn't arrive, wait for the
    countdown to end and ask for another one.</p>`,
  areas: `<h3>Areas</h3><p>An area is a group of towns. The fleets linked to it work in all of them.</p>`,
  flotas: `<h3>Fleets</h3><p>A fleet has its own drivers, vehicles, zones and tariffs.</p>
    <pre class="mermaid">graph LR; Company-->Fleet; Fleet-->Drivers; Fleet-->Vehicles</pre>`,
  'ficha-flota': `<h3>Fleet record</h3><p>Commissions apply to trips that are referred or released.</p>`,
  poblaciones: `<h3>Towns</h3><p>The alias, of five letters at most, is shown beside the name.</p>`,
  notificaciones: `<h3>Notifications</h3><p>A notification opens the record that it is about.</p>`,
  clientes: `<h3>Customers</h3><p>Type one or more words of the name, the code, the tax number, the email or the phone. The
    icons say what a customer is like and which vehicle or driver they need.</p>`,
  'ficha-cliente': `<h3>Customer record</h3><p>The referral code ties the company to a fleet. Deferred payments are invoiced by
    periods; automatic invoices can also come trip by trip.</p><p>Administrators of the company edit its data and link its
    users; the terms are set by the fleet.</p>`,
  'mis-datos-facturacion': `<h3>Billing data</h3><p>Your invoices are made out to these companies and sent to their email.</p>`,
  'ficha-proveedor': `<h3>Supplier record</h3><p>Fees, share of commissions and period apply from the next invoice on.</p>`,
  'reservar-vehiculo': `<h3>Who travels</h3><p>The arrows lead through the questions; a letter leads to the requirement that
    begins with it, and the space bar ticks it. <b>Enter</b> goes on. What is typed on <b>Next</b> is the
    address already.</p>`,
  'reservar-recorrido': `<h3>From where to where</h3><p>Type on an address to search for another one. Arrow down enters the
    list and <b>Enter</b> takes a row. A click on the map does too.</p>`,
  'reservar-confirmacion': `<h3>When, and for how much</h3><p>Type date and time in one go: <b>14/6 1830</b>. The price appears
    once the fleet has accepted the date.</p>`,
  other: '<p>There is no help for this screen yet.</p>',
};

/**
 * These ids have to agree with the order of the pairs in TOPICS, where id 3 is read at index 2. A
 * fourth language needs an entry here and a fourth pair in each topic; with only the entry here,
 * topics from TOPICS would still come out in Spanish while the rest came out in the new language.
 */
const HELP: Readonly<Record<number, Texts>> = { 1: es, 2: ca, 3: en };

/** The help on a topic, as the back-end's editors write it: simple HTML, permission marks, diagrams. */
export function helpOn(topic: string, idLang: unknown): string {
  // The id may come as a number or as text: '2' becomes 2 and selects Catalan. Undefined becomes
  // NaN and null becomes 0; neither is a key of HELP, so both end in Spanish, as does an id such
  // as 7.
  const texts = HELP[Number(idLang)] ?? es;
  // The empty array for an unknown topic lets the next line index it without throwing. Checking
  // own keys means that a name inherited by every object, such as 'constructor', counts as unknown
  // too.
  const known = Object.hasOwn(TOPICS, topic) ? TOPICS[topic] : [];
  // Ids start at 1 and positions at 0, hence the subtraction. Id 3 reads index 2, English; id 0
  // reads index -1 and id 4 reads index 3, both undefined, so the first pair is taken, in step
  // with the Spanish default above. For an unknown topic the last empty array leaves title and
  // text undefined.
  const [title, text] = known[Number(idLang) - 1] ?? known[0] ?? [];
  // The title decides whether TOPICS had an answer, so a pair with an empty title would fall
  // through to the line below. The text is inserted as it is, to keep its markup; the topic
  // argument never becomes part of the HTML. With 'navegacion' and 3 the result starts with
  // <h3>Navigation</h3>, the same heading and paragraph shape as the hand-written entries.
  if (title) return `<h3>${title}</h3><p>${text}</p>`;
  // Reached by topics that TOPICS lacks: 'flotas' with '2' gives the Catalan text on fleets, and
  // an unknown name with 3 gives the English 'other'. The own-key check matters here, since a
  // plain lookup of 'constructor' would return an inherited function where callers expect a
  // string.
  return Object.hasOwn(texts, topic) ? texts[topic] : texts['other'];
}
