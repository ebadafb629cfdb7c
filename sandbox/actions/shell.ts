import { openAction } from '../engine/action.ts';

export const i18n = openAction('GET i18n', () => ({}));

export const checkAppVersion = openAction('GET checkAppVersion', () => null);

export const checkAppMantinance = openAction('GET checkAppMantinance', () => ({
  mantinance: { active: false, showAlert: false, ini: null, end: null },
}));

export const legal = openAction('GET legal', () => '<h2>Condiciones legales</h2><p>Texto de muestra.</p>');
