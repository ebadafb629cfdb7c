/*
 * Defines two views of the translations: a record of the dictionaries with its texts nested
 * inside, and a flat table of all texts. On loading, the record is filled up with an empty text
 * for each language of the console that lacks one; on saving, the texts still empty are taken out
 * again.
 */
import { FormArray, FormControl, FormGroup, Validators } from '@angular/forms';
import { AppConfig } from '@core/config/app-config';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import type { Traduccion, TraduccionRow, TraduccionTexto } from './traduccion.model';

/**
 * Both schemas share this name; backend and queryKey are what set them apart.
 */
const name = { singular: 'traduccion', plural: 'traducciones' };

/**
 * Ids are compared as numbers so that "3" and 3 match. An unknown language gives an empty title.
 */
const languageOf = (idLang: TraduccionTexto['idLang']) =>
  AppConfig.language.available.find(({ idreg }) => Number(idreg) === Number(idLang))?.nativeName ?? '';

/** The record has a place for every language of the console; the texts of other languages stay as they are. */
function withEveryLanguage(row: Traduccion): Traduccion {
  const languages = AppConfig.language.available.map(({ idreg }) => Number(idreg));
  const stored = (row.localize_lang ?? []).filter(({ idLang }) => languages.includes(Number(idLang)));
  // With languages 1, 2 and 3 and stored texts for 2 and 9, the text for 9 is left out, 1 and 3
  // are missing, and the record ends up with 2, 1, 3 in that order.
  const missing = languages.filter((idLang) => !stored.some((text) => Number(text.idLang) === idLang));
  const empty = missing.map((idLang): TraduccionTexto => ({
    idreg: NEW,
    idLang,
    idLocalize: row.idreg ?? NEW,
    description: '',
  }));
  // A language has one text, whoever writes it first.
  const texts = [...stored, ...empty].map((text) => ({ ...text, idregNew: text.idLang }));
  return { ...row, localize_lang: texts };
}

/**
 * The counterpart of withEveryLanguage: placeholders that nobody filled in must not be stored as
 * empty texts.
 */
function withoutEmptyTexts(row: Traduccion): Traduccion {
  const texts = (row.localize_lang ?? []).filter(({ description }) => description);
  // idregNew is added by withEveryLanguage for the page, so it is taken off before sending.
  return { ...row, localize_lang: texts.map(({ idregNew: _page, ...text }) => text) };
}

/** A record and its texts. */
export const traduccionSchema: EntitySchema<Traduccion> = {
  name,
  backend: 'localize',
  queryKey: 'traduccion',
  detail: {
    relations: 'localize_lang{idLocalize}',
    frm: new FormGroup({
      idreg: new FormControl(),
      path: new FormControl(''),
      key: new FormControl('', [Validators.required, Validators.pattern(/^[^.]*$/)]),
      localize_lang: new FormArray([]),
    }),
    joining: {
      within: {
        localize_lang: {
          written: {
            title: ({ idLang }: TraduccionTexto) => languageOf(idLang),
            fields: { description: { label: 'common.descripcion' } },
          },
        },
      },
    },
    // The table lists texts: it hears of those.
    updateCacheRow: false,
    mapping: withEveryLanguage,
    saving: withoutEmptyTexts,
  },
};

/** Every text in every language. */
export const traduccionesSchema: EntitySchema<TraduccionRow> = {
  name,
  backend: 'localize_lang',
  queryKey: 'traducciones',
  list: {
    headerTitle: 'traducciones.traducciones',
    relations: ['localize{idLocalize}(-idreg)', 'lang{idLang}(isoCode,langCode)'],
    itemsPerPage: 500,
    orderBy: 'localize.path,localize.key,lang.isoCode',
    requestOnInit: false,
    filter: {
      pipe: ['localize.path', 'localize.key', 'lang.isoCode', 'description'],
      filterBehavior: 'combined',
      frm: new FormGroup({
        path: new FormControl(null),
        key: new FormControl(null),
        idLang: new FormControl(null),
      }),
    },
  },
};
