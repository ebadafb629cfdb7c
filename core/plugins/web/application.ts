import { AppConfig } from '../../config/app-config';

/** What the page itself knows of the application, where no native side tells more. */
export function applicationInfo() {
  const { name, package: id, version } = AppConfig.app;
  return { name, id, version, build: version };
}

export function applicationState() {
  return { isActive: document.visibilityState !== 'hidden' };
}

const openedAt = globalThis.location?.href ?? '';

export function launchAddress() {
  return { url: openedAt };
}
