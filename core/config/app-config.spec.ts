/*
 * Pins how a record is merged into the one shared AppConfig object, and which values are refused.
 */
import { AppConfig, ConfigurationError, mergeEnvironment } from './app-config';

describe('mergeEnvironment', () => {
  const record = () => ({
    app: {},
    api: 'https://a/api',
    ws: { url: 'https://a' },
    language: {},
    currency: {},
    google: {},
  });

  // Merging writes into the module-wide object, so the keys it added are deleted before the old
  // ones are put back.
  const before = { ...AppConfig };
  afterEach(() => {
    for (const name of Object.keys(AppConfig)) delete AppConfig[name as keyof typeof AppConfig];
    Object.assign(AppConfig, before);
  });

  it('shares nested records with the environment record, but not its top-level fields', () => {
    const given = record();
    mergeEnvironment(given);
    AppConfig.ws.url = 'https://b';
    AppConfig.api = 'https://b/api';
    expect(given.ws.url).toBe('https://b');
    expect(given.api).toBe('https://a/api');
    expect(AppConfig.debugEnabled).toBe(true);
  });

  // The second row passes an empty array; the third is an object, but lacks five required fields.
  it.each([[null], [[]], [{ app: {} }]])('refuses %j with a sentence for people', (value) => {
    expect(() => mergeEnvironment(value)).toThrow(ConfigurationError);
  });
});
