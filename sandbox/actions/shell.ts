/*
 * Serves what surrounds the trips: texts, legal notes, help, the contact form, checks of the app
 * and list settings. The open actions here write nothing to the store. listSettings does, and it
 * insists on a user, because each user has their own row per key in userSettings.
 */
import { helpOn } from '../data/help.ts';
import { LEGAL } from '../data/legal.ts';
import { action, apiError, openAction } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { settingOf } from '../http/versions.ts';

/** Texts that the client's own dictionary lacks or that somebody has changed, nested by their paths. */
export const i18n = openAction('GET i18n', ({ store, query }) => {
  const [records, texts] = [store.table('localize'), store.table('localize_lang')];
  const dictionary: Values = {};
  for (const text of texts.by('idLang', Number(query['lang']))) {
    const record = records.get(text['idLocalize']);
    // A text that the client has already is sent if either the text itself or its record was
    // changed; one without a record is dropped.
    if (!record || (text['inClient'] && !texts.isChanged(text) && !records.isChanged(record))) continue;
    let place = dictionary;
    // Walks down the path and creates what is missing: path 'a.b' with key 'c' ends up as a, b, c
    // nested in one another. If a plain text already sits where a level is needed, the level
    // replaces it.
    for (const name of String(record['path']).split('.').filter(Boolean)) {
      if (typeof place[name] !== 'object') place[name] = {};
      place = place[name] as Values;
    }
    place[String(record['key'])] = text['description'];
  }
  return dictionary;
});

/** Every version is good enough unless a test scripts another answer. */
export const checkAppVersion = openAction('GET checkAppVersion', () => null);

export const checkAppMantinance = openAction('GET checkAppMantinance', () => ({
  mantinance: { active: false, showAlert: false, ini: null, end: null },
}));

/**
 * A language without a text of its own gets that of language 1.
 */
export const legal = openAction('GET legal', ({ query }) => LEGAL[Number(query['idLang'])] ?? LEGAL[1]);

export const help = openAction<{ idx?: string }>('POST help', ({ body, user }) => ({
  body: helpOn(body?.idx ?? '', user?.['idLang']),
}));

const THANKS: Readonly<Record<number, string>> = {
  1: 'Su mensaje se ha enviado correctamente. Le responderemos lo antes posible.',
  2: "El vostre missatge s'ha enviat correctament. Us respondrem tan aviat com sigui possible.",
  3: 'Your message has been sent. We will answer as soon as possible.',
};

export const contactar = openAction<{ email?: string; mensaje?: string }>(
  'POST contactar',
  ({ body, user }) => {
    if (!body?.email || !body.mensaje) throw apiError(400, 474, 'Faltan datos para enviar el mensaje.');
    // Without a user the index is NaN, and the answer falls back to language 1.
    return { message: THANKS[Number(user?.['idLang'])] ?? THANKS[1] };
  },
);

/** A user's changed list settings, posted under their own key: `usuariosListSettings`. */
export const listSettings = action<{ key?: string; value?: unknown }>(
  'POST *ListSettings',
  ({ store, user, body, path }) => {
    // The path doubles as the key. A key without a blob marked perUser is refused, so users can't
    // make up settings of their own.
    const blob = store
      .table('blobs')
      .by('key', path)
      .find((row) => row['perUser']);
    if (!blob || !user) throw apiError(404, 404, 'No se han encontrado las preferencias de la lista.');
    const { version } = settingOf(store, blob, user.idreg);
    const own = store
      .table('userSettings')
      .by('idUser', user.idreg)
      .find((row) => row['key'] === path);
    // The version goes one above the one in force, so 4 becomes 5. A user's first change has no
    // idreg yet and makes a new row; later ones reuse theirs.
    store.table('userSettings').put({
      idreg: own?.idreg,
      idBlob: blob.idreg,
      idUser: user.idreg,
      key: path,
      version: version + 1,
      value: body.value,
    });
    return settingOf(store, blob, user.idreg);
  },
);
