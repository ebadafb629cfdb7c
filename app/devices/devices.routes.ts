/*
 * Maps the addresses of the device list, a single device and the settings groups to pages loaded
 * on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';
import { SETTINGS_GROUPS, type SettingsGroup } from './device.model';

const settings: Record<SettingsGroup, () => Promise<object>> = {
  security: () => import('./settings/device-security.page'),
  notifications: () => import('./settings/device-notifications.page'),
  calls: () => import('./settings/device-calls.page'),
  walkie: () => import('./settings/device-walkie.page'),
};

/**
 * Group 'calls' gives calls-settings and calls-settings/:idDevice, both on the same page; the
 * first carries no device.
 */
export const devicesRoutes: Routes = [
  page('devices', () => import('./list/devices-list.page')),
  page('device/:id', () => import('./detail/device-detail.page')),
  ...SETTINGS_GROUPS.flatMap((group) => [
    page(`${group}-settings`, settings[group]),
    page(`${group}-settings/:idDevice`, settings[group]),
  ]),
];
