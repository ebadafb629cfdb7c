/** Help on the screens of every day, by topic: title and text in Spanish, Catalan and English. */
type Topic = readonly (readonly [title: string, text: string])[];

/**
 * Each topic holds its pairs in a fixed order: Spanish, Catalan, English. helpOn picks by
 * position, the language id minus one, so festivos with id 2 gives index 1, 'Festius'; swapping
 * two pairs would show the wrong language without a compile error. The type doesn't demand three
 * pairs, and a missing one falls back to the first, Spanish. Titles and texts go into HTML
 * unescaped, which is why <b> works and why a literal < or & has to be written as an entity. A key
 * added here takes precedence over the same key in help.ts.
 */
export const TOPICS: Readonly<Record<string, Topic>> = {
  abonados: [
    [
      'Abonados',
      'Empresas que viajan con tarifa. Se factura por periodos según las condiciones de cada ficha.',
    ],
    [
      'Abonats',
      'Empreses que viatgen amb tarifa. Es factura per períodes segons les condicions de cada fitxa.',
    ],
    [
      'Subscribers',
      'Companies that travel by tariff. They are invoiced by periods, on the terms of their record.',
    ],
  ],
  administracion: [
    ['Administración', 'Desde aquí se llega a las flotas, las personas, los vehículos y los clientes.'],
    ['Administració', "Des d'aquí s'arriba a les flotes, les persones, els vehicles i els clients."],
    ['Administration', 'From here you reach fleets, people, vehicles and customers.'],
  ],
  bloqueos: [
    [
      'Bloqueos',
      'El bloqueo absoluto rechaza las recogidas de esa franja. El relativo rechaza, mientras dura la franja, lo que se recogería antes de que acabe. Un periodo cierra la flota entre dos fechas.',
    ],
    [
      'Bloquejos',
      "El bloqueig absolut rebutja les recollides d'aquesta franja. El relatiu rebutja, mentre dura la franja, el que es recolliria abans que acabi. Un període tanca la flota entre dues dates.",
    ],
    [
      'Blocks',
      'An absolute block refuses pick-ups within its hours. A relative one refuses, during its hours, what would be picked up before they end. A period closes the fleet between two dates.',
    ],
  ],
  'call-center': [
    [
      'Conversaciones',
      'A la izquierda, quien espera respuesta. Escriba y pulse <b>Intro</b> para enviar. El botón del taxi reserva para quien escribe o llama; cierre la conversación cuando esté todo dicho.',
    ],
    [
      'Converses',
      'A l’esquerra, qui espera resposta. Escriviu i premeu <b>Retorn</b> per enviar. El botó del taxi reserva per a qui escriu o truca; tanqueu la conversa quan estigui tot dit.',
    ],
    [
      'Conversations',
      'On the left, whoever waits for an answer. Type and press <b>Enter</b> to send. The taxi button books for whoever writes or calls; close the conversation once all is said.',
    ],
  ],
  'clientes-selector': [
    [
      'Elegir cliente',
      'Escriba el nombre, el teléfono o el código. Si quien llama no es cliente, elija «Cliente anónimo».',
    ],
    [
      'Triar client',
      'Escriviu el nom, el telèfon o el codi. Si qui truca no és client, trieu «Client anònim».',
    ],
    [
      'Choose a customer',
      'Type a name, a phone number or a code. For a caller who is no customer choose "Anonymous customer".',
    ],
  ],
  colaboraciones: [
    [
      'Colaboraciones',
      'Los servicios que han pasado de una flota a otra, y qué parte se queda cada una. Aquí no se cambia nada.',
    ],
    [
      'Col·laboracions',
      'Els serveis que han passat d’una flota a una altra, i quina part es queda cadascuna. Aquí no es canvia res.',
    ],
    [
      'Collaborations',
      'The services that went from one fleet to another, and the share of each. Nothing is changed here.',
    ],
  ],
  'comision-detail': [
    [
      'Comisión',
      'Lo que corresponde a una flota por un servicio que ha pasado por varias manos. El esquema muestra todo el camino; aquí no se cambia nada.',
    ],
    [
      'Comissió',
      'El que correspon a una flota per un servei que ha passat per diverses mans. L’esquema mostra tot el camí; aquí no es canvia res.',
    ],
    [
      'Commission',
      'What a fleet gets for a service that went through several hands. The chart shows the whole way; nothing is changed here.',
    ],
  ],
  comisiones: [
    [
      'Comisiones',
      'Quién debe cuánto a quién, y por qué servicios. Cada grupo lleva su suma, y la lista se puede exportar.',
    ],
    [
      'Comissions',
      'Qui deu quant a qui, i per quins serveis. Cada grup porta la seva suma, i la llista es pot exportar.',
    ],
    [
      'Commissions',
      'Who owes whom how much, and for which services. Each group has its sum, and the list can be exported.',
    ],
  ],
  conductores: [
    [
      'Conductores',
      'El color dice si está disponible; la luna, que trabaja fuera de turno. Al asignar un servicio solo salen quienes cumplen lo que pide: el ojo muestra a los demás.',
    ],
    [
      'Conductors',
      'El color diu si està disponible; la lluna, que treballa fora de torn. En assignar un servei només surten els que compleixen el que demana: l’ull mostra els altres.',
    ],
    [
      'Drivers',
      'The colour says whether somebody is free, the moon that he works outside his shift. When a service is assigned only those show who meet what it asks for: the eye shows the others.',
    ],
  ],
  configuracion: [
    ['Configuración', 'Los cambios valen para todos en cuanto se guardan.'],
    ['Configuració', 'Els canvis valen per a tothom tan bon punt es desen.'],
    ['Settings', 'Changes hold for everybody as soon as they are saved.'],
  ],
  cupones: [
    [
      'Cupones',
      'Un cupón descuenta un importe o un porcentaje. Llega a los clientes que se le añaden, hasta su fecha de caducidad.',
    ],
    [
      'Cupons',
      'Un cupó descompta un import o un percentatge. Arriba als clients que s’hi afegeixen, fins a la data de caducitat.',
    ],
    [
      'Coupons',
      'A coupon takes off an amount or a percentage. It reaches the customers who are added to it, until it lapses.',
    ],
  ],
  'cupones-usuario': [
    ['Sus cupones', 'Elija un cupón al confirmar una reserva. Los caducados ya no se pueden usar.'],
    ['Els vostres cupons', 'Trieu un cupó en confirmar una reserva. Els caducats ja no es poden fer servir.'],
    ['Your coupons', 'Choose a coupon when you confirm a booking. Lapsed ones can no longer be used.'],
  ],
  derivado: [
    [
      'Derivación',
      'Con el código de la otra flota se acuerda qué parte recibe cada una. Solo lo cambia quien lo emite.',
    ],
    [
      'Derivació',
      'Amb el codi de l’altra flota s’acorda quina part rep cadascuna. Només ho canvia qui ho emet.',
    ],
    [
      'Transfer',
      "With the other fleet's code you agree on the share of each. Only the issuing fleet changes it.",
    ],
  ],
  derivados: [
    ['Flotas derivadas', 'Las flotas a las que se pueden pasar servicios, y lo acordado con cada una.'],
    ['Flotes derivades', 'Les flotes a les quals es poden passar serveis, i l’acordat amb cadascuna.'],
    ['Transfer fleets', 'The fleets to which services can be transferred, and what was agreed with each.'],
  ],
  festivos: [
    ['Festivos', 'En estos días valen las tarifas marcadas para festivos.'],
    ['Festius', 'Aquests dies valen les tarifes marcades per a festius.'],
    ['Holidays', 'On these days the tariffs hold that are marked for holidays.'],
  ],
  'ficha-conductor': [
    [
      'Ficha del conductor',
      'Quien se da de alta no recibe servicios hasta que la plataforma lo valida. Un conductor bloqueado sale de servicio en el acto.',
    ],
    [
      'Fitxa del conductor',
      'Qui es dona d’alta no rep serveis fins que la plataforma el valida. Un conductor bloquejat surt de servei a l’acte.',
    ],
    [
      'Driver record',
      'Nobody new is given services until the platform has validated them. A banned driver is out of service at once.',
    ],
  ],
  'ficha-referido': [
    [
      'Código de referido',
      'Quien se registra con este código queda unido a sus flotas. El código QR se puede enseñar al cliente.',
    ],
    [
      'Codi de referit',
      'Qui es registra amb aquest codi queda unit a les seves flotes. El codi QR es pot ensenyar al client.',
    ],
    [
      'Referral code',
      'Whoever signs up with this code is linked to its fleets. The QR code can be shown to the customer.',
    ],
  ],
  'ficha-servicio': [
    [
      'Ficha del servicio',
      'Cada vehículo tiene sus propios botones; el primero es lo que toca hacer ahora. Los cambios de otros se ven al momento.',
    ],
    [
      'Fitxa del servei',
      'Cada vehicle té els seus botons; el primer és el que toca fer ara. Els canvis dels altres es veuen a l’instant.',
    ],
    [
      'Service record',
      'Each vehicle has buttons of its own; the first is what comes next. Changes made by others show at once.',
    ],
  ],
  'ficha-turno': [
    ['Ficha del turno', 'Un turno vale cada semana en los días marcados, o una sola vez entre dos fechas.'],
    ['Fitxa del torn', 'Un torn val cada setmana els dies marcats, o una sola vegada entre dues dates.'],
    ['Shift record', 'A shift holds every week on the days ticked, or once between two dates.'],
  ],
  'ficha-vehiculo': [
    ['Ficha del vehículo', 'Lo que ofrece el vehículo decide a qué servicios se puede asignar.'],
    ['Fitxa del vehicle', 'El que ofereix el vehicle decideix a quins serveis es pot assignar.'],
    ['Vehicle record', 'What a vehicle offers decides which services it can be given.'],
  ],
  infraestructuras: [
    ['Infraestructuras', 'Los puntos de aeropuertos, estaciones y puertos en los que paran los taxis.'],
    ['Infraestructures', 'Els punts d’aeroports, estacions i ports on paren els taxis.'],
    ['Transport hubs', 'The points of airports, stations and ports at which taxis stop.'],
  ],
  legal: [
    ['Legal', 'Las condiciones que aceptó al entrar, siempre en su última versión.'],
    ['Legal', 'Les condicions que vau acceptar en entrar, sempre en l’última versió.'],
    ['Legal', 'The terms that you accepted when you signed in, always in their latest version.'],
  ],
  llamadas: [
    [
      'Llamadas',
      'Cómo suenan las llamadas en todos sus dispositivos. Cada dispositivo puede tener sus propios ajustes.',
    ],
    [
      'Trucades',
      'Com sonen les trucades a tots els vostres dispositius. Cada dispositiu pot tenir els seus propis ajustos.',
    ],
    ['Calls', 'How calls ring on all your devices. Each device can have settings of its own.'],
  ],
  'metodos-pago': [
    ['Métodos de pago', 'Las tarjetas que quiso guardar al pagar. Puede darles un nombre o quitarlas.'],
    ['Mètodes de pagament', 'Les targetes que vau voler desar en pagar. Podeu posar-los nom o treure-les.'],
    ['Payment methods', 'The cards that you chose to keep when paying. You can name or remove them.'],
  ],
  'mi-perfil': [
    ['Mi perfil', 'Sus datos, direcciones, pasajeros y preferencias.'],
    ['El meu perfil', 'Les vostres dades, adreces, passatgers i preferències.'],
    ['My profile', 'Your data, addresses, passengers and preferences.'],
  ],
  'mis-calendarios': [
    [
      'Mis calendarios',
      'Las reservas se copian en los calendarios que elija de su teléfono, y se van de allí cuando se cancelan.',
    ],
    [
      'Els meus calendaris',
      'Les reserves es copien als calendaris que trieu del vostre telèfon, i en marxen quan es cancel·len.',
    ],
    [
      'My calendars',
      'Bookings are copied into the calendars of your phone that you choose, and leave them when they are cancelled.',
    ],
  ],
  'mis-direcciones': [
    [
      'Direcciones',
      'Las direcciones guardadas salen primero al reservar. Cambiar una no mueve los servicios ya pedidos.',
    ],
    [
      'Adreces',
      'Les adreces desades surten primer en reservar. Canviar-ne una no mou els serveis ja demanats.',
    ],
    [
      'Addresses',
      'Saved addresses come first when you book. Changing one doesn’t move services that are already ordered.',
    ],
  ],
  'mis-dispositivos': [
    [
      'Mis dispositivos',
      'Dónde tiene la sesión iniciada. Si pierde un dispositivo, cierre aquí su sesión: lo próximo que haga ya no se aceptará.',
    ],
    [
      'Els meus dispositius',
      'On teniu la sessió iniciada. Si perdeu un dispositiu, tanqueu aquí la seva sessió: el proper que faci ja no s’acceptarà.',
    ],
    [
      'My devices',
      'Where you are signed in. If you lose a device, close its session here: the next thing it does is refused.',
    ],
  ],
  navegacion: [
    ['Navegación', 'Con qué aplicación se abre el camino hasta la recogida o el destino.'],
    ['Navegació', 'Amb quina aplicació s’obre el camí fins a la recollida o la destinació.'],
    ['Navigation', 'Which application opens the way to a pick-up or a destination.'],
  ],
  'notificaciones-sistema': [
    ['Notificaciones', 'Qué avisos recibe y con qué sonido, en todos sus dispositivos o solo en uno.'],
    ['Notificacions', 'Quins avisos rebeu i amb quin so, a tots els vostres dispositius o només en un.'],
    ['Notifications', 'Which notices you get and with which sound, on all your devices or on one alone.'],
  ],
  'pagar-servicio': [
    [
      'Pagar un servicio',
      'Elija la propina y la tarjeta; el pago se hace en la página del banco. Si el importe cambia mientras tanto, se lo decimos.',
    ],
    [
      'Pagar un servei',
      'Trieu la propina i la targeta; el pagament es fa a la pàgina del banc. Si l’import canvia mentrestant, us ho diem.',
    ],
    [
      'Pay for service',
      'Choose a tip and a card; you pay on the bank’s own page. If the amount changes meanwhile, we tell you.',
    ],
  ],
  pasajeros: [
    ['Pasajeros', 'Las personas para las que reserva, con lo que necesita cada una.'],
    ['Passatgers', 'Les persones per a les quals reserveu, amb el que necessita cadascuna.'],
    ['Passengers', 'The people whom you book for, with what each of them needs.'],
  ],
  'precios-tarifas': [
    [
      'Precios de las tarifas',
      'Un precio vale entre dos zonas, poblaciones o lugares, en los dos sentidos si así se guarda. El de una empresa va antes que el general.',
    ],
    [
      'Preus de les tarifes',
      'Un preu val entre dues zones, poblacions o llocs, en tots dos sentits si així es desa. El d’una empresa va abans que el general.',
    ],
    [
      'Tariff prices',
      'A price holds between two zones, towns or places, both ways if saved so. A company’s own goes before the general one.',
    ],
  ],
  presupuestos: [
    [
      'Presupuestos',
      'Ponga precio a cada servicio y emita el presupuesto. Cuando el cliente lo acepta, sus servicios quedan confirmados.',
    ],
    [
      'Pressupostos',
      'Poseu preu a cada servei i emeteu el pressupost. Quan el client l’accepta, els seus serveis queden confirmats.',
    ],
    [
      'Budgets',
      'Price each service and issue the budget. Once the customer accepts it, its services are confirmed.',
    ],
  ],
  proveedores: [
    ['Proveedores', 'Empresas y autónomos que conducen para las flotas.'],
    ['Proveïdors', 'Empreses i autònoms que condueixen per a les flotes.'],
    ['Providers', 'Companies and self-employed people who drive for the fleets.'],
  ],
  referidos: [
    ['Códigos de referido', 'Quien se da de alta con un código es cliente de sus flotas.'],
    ['Codis de referit', 'Qui es dona d’alta amb un codi és client de les seves flotes.'],
    ['Referral codes', 'Whoever signs up with a code is a customer of its fleets.'],
  ],
  seguridad: [
    [
      'Seguridad',
      'Aquí se cambia la contraseña y se activa la verificación en dos pasos, que pide además un código de su teléfono.',
    ],
    [
      'Seguretat',
      'Aquí es canvia la contrasenya i s’activa la verificació en dos passos, que demana a més un codi del vostre telèfon.',
    ],
    [
      'Security',
      'Change your password here, and switch on two-step sign-in, which also asks for a code from your phone.',
    ],
  ],
  'select-cliente-pasajeros': [
    [
      '¿De quién son los pasajeros?',
      'Elija al cliente o a la empresa para ver a las personas que viajan por su cuenta.',
    ],
    [
      'De qui són els passatgers?',
      'Trieu el client o l’empresa per veure les persones que viatgen pel seu compte.',
    ],
    ['Whose passengers?', 'Choose the customer or company to see the people who travel on its account.'],
  ],
  'select-cliente-servicio': [
    [
      '¿Para quién?',
      'Escriba el nombre, el teléfono o el código de quien llama. Solo salen clientes a los que su flota puede servir.',
    ],
    [
      'Per a qui?',
      'Escriviu el nom, el telèfon o el codi de qui truca. Només surten clients que la vostra flota pot servir.',
    ],
    [
      'For whom?',
      'Type the caller’s name, phone number or code. Only customers show whom your fleet can serve.',
    ],
  ],
  servicios: [
    [
      'Servicios',
      'Los servicios de hoy en adelante, siempre al día. La línea marca la hora actual; la búsqueda avanzada encuentra también los anteriores.',
    ],
    [
      'Serveis',
      'Els serveis d’avui endavant, sempre al dia. La línia marca l’hora actual; la cerca avançada troba també els anteriors.',
    ],
    [
      'Services',
      'Services from today on, always up to date. The line marks the present; the advanced search also finds earlier ones.',
    ],
  ],
  'situacion-flota-map': [
    [
      'La flota en el mapa',
      'Cada taxi está donde se le vio por última vez; su color dice si está libre. Púlselo para saber quién conduce.',
    ],
    [
      'La flota al mapa',
      'Cada taxi és on se’l va veure per última vegada; el color diu si està lliure. Premeu-lo per saber qui condueix.',
    ],
    [
      'The fleet on the map',
      'Each taxi is where it was last seen, and its colour says whether it is free. Click it to see who drives.',
    ],
  ],
  'situacion-flota-list': [
    [
      'Situación de la flota',
      'Dónde está cada taxi, desde cuándo y si está libre. Un botón rojo pulsado se ve en toda la consola.',
    ],
    [
      'Situació de la flota',
      'On és cada taxi, des de quan i si està lliure. Un botó vermell premut es veu a tota la consola.',
    ],
    [
      'Fleet map',
      'Where each taxi is, since when, and whether it is free. A pressed red button shows all over the console.',
    ],
  ],
  'solicitudes-rapidas': [
    ['Solicitudes rápidas', 'Un toque pide un taxi a la dirección de siempre.'],
    ['Sol·licituds ràpides', 'Un toc demana un taxi a l’adreça de sempre.'],
    ['Quick requests', 'One touch asks for a taxi to the usual address.'],
  ],
  tarifas: [
    ['Tarifas', 'Una tarifa dice en qué días y horas valen sus precios.'],
    ['Tarifes', 'Una tarifa diu quins dies i hores valen els seus preus.'],
    ['Tariffs', 'A tariff says on which days and hours its prices hold.'],
  ],
  turnos: [
    ['Turnos', 'Fuera de su turno un conductor puede seguir trabajando: se ve con una luna.'],
    ['Torns', 'Fora del seu torn un conductor pot continuar treballant: es veu amb una lluna.'],
    ['Shifts', 'Outside a shift a driver may go on working: a moon says so.'],
  ],
  vehiculos: [
    ['Vehículos', 'Los taxis de la flota, con lo que ofrece cada uno y de quién es.'],
    ['Vehicles', 'Els taxis de la flota, amb el que ofereix cadascun i de qui és.'],
    ['Vehicles', 'The fleet’s taxis, what each of them offers and whose it is.'],
  ],
  visualizacion: [
    ['Visualización', 'Modo claro u oscuro de esta consola.'],
    ['Visualització', 'Mode clar o fosc d’aquesta consola.'],
    ['Display', 'Light or dark mode of this console.'],
  ],
  walkie: [
    ['Ajustes del walkie-talkie', 'Si lo enciende, oirá a quienes le hablen en cuanto inicie sesión.'],
    ['Ajustos del walkie-talkie', 'Si l’engegueu, sentireu qui us parli tan bon punt inicieu la sessió.'],
    [
      'Walkie-talkie settings',
      'Once switched on, you hear whoever speaks to you as soon as you have signed in.',
    ],
  ],
  'walkie-talkie': [
    [
      'Walkie-talkie',
      'Mantenga pulsada una persona, una flota o todos, y hable. Lo oye quien lo tiene encendido.',
    ],
    [
      'Walkie-talkie',
      'Mantingueu premuda una persona, una flota o tothom, i parleu. Ho sent qui el té encès.',
    ],
    ['Walkie-talkie', 'Hold a person, a fleet or everybody, and speak. Whoever has it switched on hears it.'],
  ],
  zonas: [
    [
      'Zonas',
      'Una zona se elige en el mapa o en la lista, con Mayúsculas varias. El lápiz permite dibujar: las esquinas se arrastran, y las de zonas que se tocan van juntas mientras el imán esté activado. Nada se guarda hasta pulsar Guardar, salvo lo que se elimina.',
    ],
    [
      'Zones',
      'Una zona es tria al mapa o a la llista, amb Majúscules unes quantes. El llapis permet dibuixar: les cantonades s’arrosseguen, i les de zones que es toquen van juntes mentre l’imant estigui activat. Res no es desa fins que premeu Desar, tret del que s’elimina.',
    ],
    [
      'Zones',
      'Choose a zone on the map or in the list, several with Shift. The pencil lets you draw: corners are dragged, and those of zones that touch go together while the magnet is on. Nothing is stored before you save, except what you delete.',
    ],
  ],
};
