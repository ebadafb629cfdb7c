/*
 * Keeps the translated texts in two linked tables, next to the list of languages. Seeding
 * `localize` merges the client's dictionaries with the server's texts and adds the translations to
 * `localize_lang` on the way. The links rest on position: the sorted keys give `idLocalize`, and
 * the order of LANGUAGES gives `idLang`.
 */
import { clientTexts, SERVER_TEXTS } from '../data/texts.ts';
import { entity, isSuper } from '../engine/entity.ts';

export const lang = entity({
  plural: 'lang',
  singular: 'lang',
  writers: isSuper,
  public: true,
  columns: {
    isoName: '',
    nativeName: '',
    isoCode: '',
    langCode: '',
    active: 0,
    phpDateFormat: 'd/m/Y',
    phpDateTimeFormat: 'd/m/Y H:i:s',
  },
  rows: () => [
    { isoName: 'Spanish', nativeName: 'Español', isoCode: 'es', langCode: 'es-ES', active: 1 },
    { isoName: 'Catalan', nativeName: 'Català', isoCode: 'ca', langCode: 'ca-ES', active: 1 },
    { isoName: 'English', nativeName: 'English', isoCode: 'en', langCode: 'en-EN', active: 1 },
    { isoName: 'French', nativeName: 'Français', isoCode: 'fr', langCode: 'fr-FR' },
  ],
});

/**
 * The order must follow the rows of `lang`: `es` at index 0 is linked as `idLang` 1.
 */
const LANGUAGES = ['es', 'ca', 'en'];

export const localize = entity({
  plural: 'localize',
  singular: 'localize',
  writers: isSuper,
  columns: { path: '', key: '' },
  required: ['key'],
  cascade: ['localize_lang'],
  rows: ({ add }) => {
    const texts = LANGUAGES.map(clientTexts);
    const keys = new Set([...texts.flatMap((one) => [...one.keys()]), ...SERVER_TEXTS.map(([key]) => key)]);
    const own = new Map(SERVER_TEXTS.map(([key, ...translations]) => [key, translations]));
    return [...keys].sort().map((name, index) => {
      LANGUAGES.forEach((_, language) => {
        const fromClient = texts[language].get(name);
        // The client's wording wins over the server's; a language that has neither gets no row.
        const description = fromClient ?? own.get(name)?.[language];
        if (description === undefined) return;
        const inClient = Number(fromClient !== undefined);
        add('localize_lang', { idLocalize: index + 1, idLang: language + 1, description, inClient });
      });
      // `a.b.c` gives path `a.b` and key `c`. Without a dot the index is -1, so the path stays
      // empty and the key is the whole name.
      const dot = name.lastIndexOf('.');
      return { path: name.slice(0, Math.max(dot, 0)), key: name.slice(dot + 1) };
    });
  },
});

export const localizeLang = entity({
  plural: 'localize_lang',
  page: 500,
  singular: 'localize_lang',
  writers: isSuper,
  // `inClient`: the client's own dictionary already has this text, so `i18n` needn't repeat it.
  columns: { idLocalize: null, idLang: null, description: '', inClient: 0 },
  hidden: ['inClient'],
});
