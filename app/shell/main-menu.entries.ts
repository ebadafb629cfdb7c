/*
 * Plain data, whose order is the order on screen. An entry without permission or condition is
 * offered to everybody; isOffered decides on the others. An icon with a slash is a picture, the
 * others are names to which the menu adds '-outline' while they aren't current.
 */
import type { Entry } from './entry.model';

/** The way to every part of the console, in the order of the main menu. */
export const mainMenuEntries: readonly Entry[] = [
  { id: 'home', label: 'menu.dashboard-settings', icon: 'home', route: '/home' },
  {
    id: 'notificaciones',
    label: 'notificaciones.notificaciones',
    icon: 'notifications',
    route: '/notificaciones',
  },
  { id: 'miPerfil', label: 'menu.miperfil', icon: 'person-circle', route: '/mi-perfil' },
  {
    id: 'administracion',
    label: 'menu.administracion',
    icon: 'assets/icon/administracion.svg',
    route: '/administracion',
    permission: 'app.administracion',
  },
  {
    id: 'config',
    label: 'menu.config',
    icon: 'settings',
    route: '/config',
    permission: 'app.configuracion',
  },
  {
    id: 'contactar',
    label: 'common.contactar',
    icon: 'assets/icon/contactar.svg',
    route: '/contactar',
    when: (user) => user.isCliente,
  },
  { id: 'legal', label: 'legal.legal', icon: 'book', route: '/legal' },
  {
    id: 'testForm',
    label: 'Test app controls',
    icon: 'bug',
    route: '/test-form',
    // An undefined flag holds the entry back as false does, since isOffered turns the answer into
    // a boolean.
    when: (user) => user.isDeveloper,
  },
];
