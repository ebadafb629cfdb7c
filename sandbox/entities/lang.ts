/*
 * Declares the public table of languages and seeds it with Spanish, Catalan and English, none of
 * which sets `active`, declared here as 1.
 */
import { entity } from '../engine/entity.ts';

export const lang = entity({
  plural: 'lang',
  singular: 'lang',
  names: ['langs'],
  public: true,
  columns: { isoName: '', nativeName: '', isoCode: '', langCode: '', active: 1 },
  rows: () => [
    { isoName: 'Spanish', nativeName: 'Español', isoCode: 'es', langCode: 'es-ES' },
    { isoName: 'Catalan', nativeName: 'Català', isoCode: 'ca', langCode: 'ca-ES' },
    { isoName: 'English', nativeName: 'English', isoCode: 'en', langCode: 'en-EN' },
  ],
});
