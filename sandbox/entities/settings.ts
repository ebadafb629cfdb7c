/*
 * Supplies the configuration that the sample data starts with. SETTINGS is one large object whose
 * top-level keys become rows of `blobs`, and small helpers above it build the repeated shapes for
 * payments, sounds, colours and sliders. `userSettings` holds what differs for a single user, and
 * is seeded here for the client and driver accounts with another view of the trip list.
 */
import { tripListSettings } from '../trips/settings.ts';
import { entity } from '../engine/entity.ts';

/**
 * Both flags are off unless given: payment(1, 'Efectivo') has neither, payment(6, 'Giro', true)
 * has pagoDemorado alone.
 */
const payment = (value: number, display: string, pagoDemorado = false, facturarAutomaticamente = false) => ({
  value,
  display,
  enabled: true,
  pagoDemorado,
  facturarAutomaticamente,
});

/**
 * The number goes into both names, so 'ring' with 9 gives ring9.mp3 and audio.ring9. The lists
 * have gaps, which is why they are written out instead of counted.
 */
const sounds = (kind: 'notification' | 'ring', numbers: number[]) =>
  numbers.map((number) => ({ value: `${kind}${number}.mp3`, display: `audio.${kind}${number}` }));

/** By trip state: waiting for somebody, agreed, given to a driver, moving, done, cancelled. */
const STATE_COLORS = [
  ...['#f5c400', '#3880ff', '#ba55d3', '#16a34a', '#f59e0b', '#d97706', '#f87171', '#dc2626'],
  ...['#9ca3af', '#6b7280', '#4b5563'],
].map((color, value) => ({ value, color }));

/** A value, and what its slider allows. */
const ranged = (name: string, value: number, [min, max, step]: [number, number, number]) => ({
  [name]: value,
  [`${name}Range`]: { min, max, step },
});

/**
 * Colours are tied to states by position: eleven of them give trip states 0 to 10, and vehicles
 * take the first ten, 0 to 9. Invoice states count from 1 instead. `ranged` makes two keys, so
 * ranged('minimo', 5, [1, 60, 1]) gives minimo 5 and minimoRange with min 1, max 60, step 1; the
 * results are spread to lie side by side in one object. The values in defaultFormasPago, 3 and 2,
 * have to be among those listed in formasPago.
 */
const SETTINGS = {
  bookingSettings: {
    maxVehiculos: 8,
    minutosUmbralCreacion: 60,
    minutosUmbralCancelacion: 60,
    horasUmbralAnularPago: 24,
    metrosDistanciaMinima: 100,
    metrosDistanciaParada: 250,
    onClickDireccionBehavior: 'auto',
    recogidaFlightNumberRequired: true,
    usarPrecioCerradoParaAbonado: true,
    usarTarifaParaCargoPasajero: false,
    mostrarImportesAbonado: true,
    reservas_permitidas: [],
    solicitudes_permitidas: [],
    entre_poblaciones_restringidas: [],
    estados: { servicio: STATE_COLORS, prestacion: STATE_COLORS.slice(0, 10) },
  },
  callsSettings: { audios: sounds('ring', [1, 2, 3, 4, 5, 6, 9, 10, 14]) },
  facturacionSettings: {
    mesesFacturables: 5,
    estados: ['#d98300', '#2f6fd0', '#1b7f47', '#c92a2a'].map((color, index) => ({
      value: index + 1,
      color,
    })),
  },
  mapsSettings: {
    options: {},
    // The sample fleets' coast.
    defaultLocation: { lat: 41.8505, lng: 3.121 },
    searchDebounce: 400,
    routes: { request: { kind: 'googleApi', region: 'es' }, render: { strokeWeight: 6 } },
    navigationApps: { available: ['google_maps', 'waze', 'apple_maps'] },
  },
  notificationsSettings: {
    audit: { itemsPerPage: 1000 },
    toastDuration: 4,
    audios: sounds('notification', [1, 2, 4, 6, 10, 11, 12, 13, 15, 17, 18, 20]),
  },
  paymentsSettings: {
    currency: { code: 'EUR', display: 'symbol', digitsInfo: '1.2-2' },
    formasPago: [
      payment(1, 'Efectivo'),
      payment(2, 'Transferencia', true, true),
      payment(3, 'Domiciliado', true, true),
      payment(6, 'Giro', true),
      payment(7, 'TPV'),
      payment(9, 'Pasarela de pago'),
    ],
    defaultFormasPago: { facturarAutomaticamente: 3, pagoDemorado: 2 },
    cardBrands: [
      { idreg: 1, name: 'Visa' },
      { idreg: 2, name: 'Mastercard' },
      { idreg: 8, name: 'American Express' },
    ],
    notificarPagoPorApp: false,
  },
  speechRecognitionSettings: {
    recognitions: [
      {
        wordPhraseControl: ['servicios', 'ver servicios'],
        description: 'servicios.listTitle',
        action: '/servicios',
      },
      {
        wordPhraseControl: ['notificaciones'],
        description: 'notificaciones.notificaciones',
        action: { navigate: '/notificaciones' },
      },
    ],
  },
  trackingSettings: {
    intervalo: {
      ...ranged('minimo', 5, [1, 60, 1]),
      ...ranged('normal', 30, [5, 120, 5]),
      ...ranged('servicioEnCurso', 10, [5, 60, 5]),
    },
    ...ranged('metrosDistanciaMinima', 20, [0, 200, 10]),
    situacionFlota: ranged('interval', 30, [10, 120, 10]),
    preTracking: {
      ...ranged('umbralAvisoReserva', 60, [10, 180, 10]),
      ...ranged('umbralReasignacion', 20, [5, 60, 5]),
      ...ranged('intervalRecalcularRecorrido', 5, [1, 30, 1]),
      ...ranged('margenRecogidaEstimada', 5, [0, 30, 1]),
      ...ranged('demoraDePagoEntreServicios', 3, [0, 15, 1]),
      llegando: { ...ranged('minutos', 5, [1, 30, 1]), ...ranged('km', 2, [1, 20, 1]), op: 'OR' },
    },
  },
  dashboardSettings: {
    estadisticas: { show: 1, groupBy: 'idPayment' },
    situacionFlota: { show: 1 },
    servicios: { show: 1 },
  },
};

/** Versioned records kept on every device; those marked `perUser` each user may change for themselves. */
export const blobs = entity({
  plural: 'blobs',
  singular: 'blob',
  internal: true,
  columns: { key: '', version: 1, perUser: 0, value: null },
  // One row for each top-level key, in the order written above. Version and perUser aren't given,
  // so they are left to the column defaults, 1 and 0.
  rows: () => Object.entries(SETTINGS).map(([key, value]) => ({ key, value })),
});

/**
 * Rows are picked by the start of the address, so the `cliente` and `conductor` accounts have to
 * keep those names. The list settings and their view are copied before `current` is replaced,
 * since tripListSettings is shared with the trips table and has to keep its own view. Version 2
 * lies above the default of 1.
 */
export const userSettings = entity({
  plural: 'userSettings',
  singular: 'userSetting',
  internal: true,
  columns: { idBlob: null, idUser: null, key: '', version: 1, value: null },
  // Who works or travels with a telephone in the hand reads streets, not a table.
  rows: ({ rows }) =>
    rows('users')
      .filter(({ email }) => /^(cliente|conductor)@/.test(String(email)))
      .map(({ idreg }) => ({
        idUser: idreg,
        key: 'serviciosListSettings',
        version: 2,
        value: { ...tripListSettings, view: { ...tripListSettings.view, current: 'card' } },
      })),
});
