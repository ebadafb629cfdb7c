/*
 * Holds the tiles of the home screen as plain data, one list for each of three kinds of user, and
 * cuts the fitting list in two. Tiles that several lists need are constants, which a list takes as
 * they are or spreads to change a label, permission or condition. HomePage asks for the lines anew
 * at every check and then filters them, so conditions are functions of the user and follow its
 * current state.
 */
import {
  TIPO_SERVICIO_CALLE,
  TIPO_SERVICIO_PARADA,
  TIPO_SERVICIO_RESERVA,
  TIPO_SERVICIO_SOLICITUD,
} from '@core/constants/trips';
import { CONDUCTOR_DISPONIBLE } from '@core/constants/drivers';
import type { UserService } from '@core/auth/user.service';
import type { MiDireccion } from '../mi-perfil/direcciones/direccion.model';
import type { Entry } from '../shell/entry.model';

/**
 * With a tipo, HomePage hands the tile to the booking of the trips service and doesn't use its
 * route; without one it goes to route with queryParams. That is why calle and parada carry their
 * kind of trip in queryParams instead.
 */
export interface Tile extends Entry {
  /** The kind of trip that begins here, once somebody has said for whom. */
  tipo?: number;
  /** What one has to know before pressing it. */
  note?: (user: UserService) => string | null | undefined;
  /** Shown, but closed for the moment. */
  enabled?: (user: UserService) => boolean;
}

const QUICK_REQUESTS = 'servicios.solicitudesRapidas';

/** A trip begins only with a driver who is free. */
const canIniciarServicio = ({ isFlota, proveedor }: UserService) =>
  isFlota && proveedor?.disponible === CONDUCTOR_DISPONIBLE;

const reservar: Tile = {
  id: 'reservar',
  label: 'home.programar_reserva',
  icon: 'assets/icon/reserva.svg',
  route: '/reservar/new',
  tipo: TIPO_SERVICIO_RESERVA,
  permission: 'servicios.reservar',
};

/** A client who needn't say where it goes sends a taxi at one tap, to the address of the profile. */
function taxiGoesTo(user: UserService): string | null | undefined {
  const isSentAtOnce = user.isCliente && user.hasPermission('servicios.solicitudesSinDestino');
  const home = user.user?.['direccion'] as MiDireccion | null | undefined;
  // The address of the profile entry itself comes first; an empty or missing one gives way to that
  // of its ubicacion. With neither there is no address to note.
  return isSentAtOnce ? home?.direccion || home?.ubicacion?.direccion : undefined;
}

/** Whoever works with quick requests asks for a taxi there. */
const solicitar = (permission: string): Tile[] => {
  const tile = {
    id: 'solicitar',
    label: 'home.taxi_ya',
    icon: 'assets/icon/taxi-solicitud3.svg',
    permission,
  };
  // Two tiles with one id and opposite conditions on the same permission, so that a user meets at
  // most one of them. A condition changed in only one could show both or none.
  return [
    { ...tile, route: '/solicitudesRapidas', when: (user) => user.hasPermission(QUICK_REQUESTS) },
    {
      ...tile,
      route: '/reservar/new',
      tipo: TIPO_SERVICIO_SOLICITUD,
      note: taxiGoesTo,
      when: (user) => !user.hasPermission(QUICK_REQUESTS),
    },
  ];
};

const situacionFlota: Tile = {
  id: 'situacionFlota',
  label: 'generic.situacionFlota',
  icon: 'assets/icon/situacion-flota.svg',
  route: '/situacion-flota',
  permission: 'situacionFlota.get',
};

/**
 * The tile at which tileLines cuts a list. Copies may change its label or permission but must keep
 * the id, or all tiles would fall into the second line.
 */
const listadoServicios: Tile = {
  id: 'listadoServicios',
  label: 'menu.listadoServicios',
  icon: 'assets/icon/listado-servicios.svg',
  route: '/servicios',
};

const miPerfil: Tile = {
  id: 'miPerfil',
  label: 'menu.miperfil',
  icon: 'assets/icon/avatar.svg',
  route: '/mi-perfil',
};

const administracion: Tile = {
  id: 'administracion',
  label: 'menu.administracion',
  icon: 'assets/icon/administracion.svg',
  route: '/administracion',
  permission: 'app.administracion',
};

/**
 * HomePage recognises this route before it navigates and opens the QR selector instead, so the
 * text has to stay equal to the one there.
 */
const qrReferido: Tile = {
  id: 'qrReferido',
  label: 'referidos.listTitle',
  icon: 'qr-code-outline',
  route: '/referido-qr',
};

/**
 * Besides the permission, HomePage asks that the walkie-talkie is ready to transmit, and finds the
 * tile by this route.
 */
const walkieTalkie: Tile = {
  id: 'walkieTalkie',
  label: 'deviceSettings.walkie',
  icon: 'mic',
  route: '/walkie-talkie',
  permission: 'features.walkie',
};

const callCenter: Tile = {
  id: 'call-center',
  label: 'Call Center',
  icon: 'assets/icon/chatbubbles.svg',
  route: '/call-center',
};

/**
 * The order matters to tileLines: a tile of the daily work belongs before listadoServicios, the
 * rest after it.
 */
const fleetTiles: Tile[] = [
  reservar,
  ...solicitar('servicios.taxiYa'),
  {
    id: 'calle',
    label: 'home.servicio_calle',
    icon: 'assets/icon/calle.svg',
    route: '/reservar/new',
    queryParams: { tipo: TIPO_SERVICIO_CALLE },
    permission: 'servicios.calle',
    // The two conditions differ in effect: who is no driver doesn't get the tile, while a driver
    // who isn't free gets it closed.
    when: (user) => user.esConductor,
    enabled: canIniciarServicio,
  },
  {
    id: 'parada',
    label: 'home.servicio_parada',
    icon: 'assets/icon/parada-taxi.svg',
    route: '/reservar/new',
    queryParams: { tipo: TIPO_SERVICIO_PARADA },
    permission: 'servicios.parada',
    when: (user) => user.esConductor,
    enabled: canIniciarServicio,
  },
  situacionFlota,
  { ...listadoServicios, permission: 'servicios.get' },
  { ...miPerfil, when: (user) => user.isColaborador },
  administracion,
  qrReferido,
  walkieTalkie,
  {
    id: 'interactions',
    label: 'interactionSessions.listTitle',
    icon: 'assets/icon/chatbubbles.svg',
    route: '/interactions',
    permission: 'interactionSessions.get',
    when: (user) => user.isAdmin,
  },
  { ...callCenter, permission: 'features.callCenter' },
  {
    id: 'traducciones',
    label: 'traducciones.traducciones',
    icon: 'language',
    route: '/traducciones',
    when: (user) => user.isDeveloper,
  },
];

/**
 * Here callCenter and listadoServicios come without the permissions that the fleet list adds to
 * them.
 */
const callCenterTiles: Tile[] = [
  callCenter,
  situacionFlota,
  listadoServicios,
  administracion,
  qrReferido,
  walkieTalkie,
];

/**
 * The taxi tile depends on another permission here than in the fleet list.
 */
const clientTiles: Tile[] = [
  reservar,
  ...solicitar('servicios.solicitud'),
  { ...listadoServicios, label: 'home.mis_servicios' },
  miPerfil,
  {
    id: 'contactar',
    label: 'common.contactar',
    icon: 'assets/icon/contactar.svg',
    route: '/contactar',
  },
];

/** What the home screen of a user leads to, before permissions: the day's work, up to the trips, and all else. */
export function tileLines(user: UserService): [Tile[], Tile[]] {
  const tiles = tilesOf(user);
  // The cut falls after the trips: in the call center's list they stand at index 2, so work is 3
  // and each line gets three tiles. A list without them gives -1 + 1 = 0, an empty first line.
  const work = tiles.findIndex(({ id }) => id === listadoServicios.id) + 1;
  return [tiles.slice(0, work), tiles.slice(work)];
}

/**
 * The first role that fits decides, so a user with several gets the fleet tiles before the others.
 * Without any of the three roles the list is empty, and so are both lines.
 */
function tilesOf(user: UserService): Tile[] {
  if (user.isFlota) return fleetTiles;
  if (user.isCallCenter) return callCenterTiles;
  return user.isCliente ? clientTiles : [];
}
