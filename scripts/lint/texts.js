import { readFileSync, statSync } from 'node:fs';
import { basename, resolve } from 'node:path';

/**
 * Every text that a screen asks for exists in every language:
 *   - `texts` and `template-texts` look up the keys that code and templates name, those of schemas included;
 *   - `dictionary` holds a dictionary against the Spanish one: same keys, same placeholders.
 */

const LANGUAGES = ['es', 'ca', 'en'];
const FOLDER = resolve(import.meta.dirname, '../../assets/i18n');

const KEY = /^[A-Za-z][\w-]*(\.[\w-]+( [\w-]+)*)+$/;
/** Options and attributes whose value is shown once translated. */
const SHOWN =
  /^(header|subHeader|message|text|label|title|placeholder|display|loaderText|loadingText|addNewText|headerTitle|noun|tooltip|deleteMessage)$/;
/** Sections named like nothing else: a dotted name that begins with one is a key wherever it stands. */
const TEXT_SECTIONS = /^(api|buttons|common|generic|home|listSettings|login|menu|person|recovery|register)\./;

function flatten(record, path = '', texts = new Map()) {
  for (const [name, value] of Object.entries(record)) {
    if (typeof value === 'object') flatten(value, `${path}${name}.`, texts);
    else texts.set(path + name, value);
  }
  return texts;
}

/** Read again when the file changed, for editors that keep the linter running. */
const read = new Map();
function dictionary(language) {
  const file = resolve(FOLDER, `${language}.json`);
  const { mtimeMs } = statSync(file);
  if (read.get(language)?.mtimeMs !== mtimeMs) {
    read.set(language, { mtimeMs, texts: flatten(JSON.parse(readFileSync(file, 'utf8'))) });
  }
  return read.get(language).texts;
}

function complaint(key) {
  const lacking = LANGUAGES.filter((language) => !dictionary(language).has(key));
  return lacking.length ? `No text '${key}' in ${lacking.join(', ')}.` : null;
}

/** `'estado.' + name` needs a section `estado`, and `name + '.title'` can be looked up by nobody. */
function complaintAboutPrefix(prefix, next = '') {
  if (/^\.\w/.test(next) && (!prefix || prefix === 'undefined'))
    return 'A text key begins with its section, not with the name of an entity or a variable.';
  if (!/^[\w-]+(\.[\w-]+)*\.$/.test(prefix)) return null;
  const known = [...dictionary('es').keys()].some((key) => key.startsWith(prefix));
  return known ? null : `No texts under '${prefix}'.`;
}

const property = (object, name) =>
  object?.type === 'ObjectExpression'
    ? object.properties.find((one) => (one.key?.name ?? one.key?.value) === name)?.value
    : undefined;

/** The keys that the pages of an entity look for unless its schema says otherwise. */
function schemaKeys(schema) {
  const name = property(schema, 'name');
  const sections = { detail: property(schema, 'detail'), list: property(schema, 'list') };
  const keys = [];
  const expect = (section, number, text, ...instead) => {
    const prefix = (property(section, 'translatePrefix') ?? property(name, number) ?? name)?.value;
    if (section && prefix && !instead.some((option) => property(section, option)))
      keys.push(`${prefix}.${text}`);
  };
  expect(sections.detail, 'singular', 'detailTitle', 'headerTitle');
  expect(sections.detail, 'singular', 'deleteMessage', 'confirmDelete');
  expect(sections.list, 'plural', 'listTitle', 'headerTitle');
  // Without a record page there is nothing to add.
  if (sections.detail) expect(sections.list, 'plural', 'addNew', 'addNewText');
  expect(sections.list, 'plural', 'loading', 'loadingText');
  return keys;
}

export const texts = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const report = (node, message) => message && context.report({ node, message });
    /** A key, or a choice between keys. */
    const check = (node) => {
      if (node?.type === 'ConditionalExpression') [node.consequent, node.alternate].forEach(check);
      else if (node?.type === 'TemplateLiteral')
        report(node, complaintAboutPrefix(node.quasis[0].value.cooked, node.quasis[1]?.value.cooked));
      else if (node?.type === 'BinaryExpression')
        report(node, complaintAboutPrefix(String(node.left.value), String(node.right.value)));
      else if (KEY.test(node?.value) && !TEXT_SECTIONS.test(node.value)) report(node, complaint(node.value));
    };
    return {
      Literal(node) {
        if (TEXT_SECTIONS.test(node.value) && KEY.test(node.value)) report(node, complaint(node.value));
      },
      Property(node) {
        if (SHOWN.test(node.key.name)) check(node.value);
      },
      'CallExpression[callee.property.name=/^(instant|get|stream)$/][callee.object.property.name="translate"]'(
        node,
      ) {
        check(node.arguments[0]);
      },
      'VariableDeclarator[id.typeAnnotation.typeAnnotation.typeName.name="EntitySchema"]'(node) {
        for (const key of schemaKeys(node.init)) report(node.id, complaint(key));
      },
    };
  },
};

export const templateTexts = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const report = (node, message) => {
      const { start } = node.sourceSpan;
      const loc = context.sourceCode.getLocFromIndex(start.offset ?? start);
      if (message) context.report({ loc, message });
    };
    const check = (node) => {
      if (!node) return;
      if (node.type === 'ParenthesizedExpression') check(node.expression);
      else if (node.type === 'Conditional') [node.trueExp, node.falseExp].forEach(check);
      else if (node.type === 'Binary' && node.operation === '+')
        report(node, complaintAboutPrefix(String(node.left.value), String(node.right.value)));
      else if (node.type === 'TemplateLiteral')
        report(node, complaintAboutPrefix(node.elements[0].text, node.elements[1]?.text));
      else if (KEY.test(node.value)) report(node, complaint(node.value));
    };
    return {
      'BindingPipe[name="translate"]': (node) => check(node.exp),
      TextAttribute: (node) => SHOWN.test(node.name) && check(node),
      BoundAttribute: (node) => SHOWN.test(node.name) && check(node.value.ast),
    };
  },
};

const placeholders = (text) => (text.match(/\{\{\s*\w+\s*\}\}|\$\d/g) ?? []).sort().join(' ');

export const dictionaryRule = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const language = basename(context.filename, '.json');
    const lines = context.sourceCode.lines;
    const report = (key, message) => {
      const name = `"${key.split('.').pop()}":`;
      const line = Math.max(lines.findIndex((text) => text.includes(name)) + 1, 1);
      context.report({ loc: { line, column: 0 }, message });
    };
    return {
      Program() {
        const own = dictionary(language);
        for (const [key, spanish] of dictionary('es')) {
          const text = own.get(key);
          if (text === undefined) report(key, `'${key}' is missing.`);
          else if (placeholders(text) !== placeholders(spanish))
            report(key, `'${key}' has other placeholders than in Spanish.`);
        }
        for (const key of own.keys())
          if (!dictionary('es').has(key)) report(key, `'${key}' is missing in Spanish.`);
      },
    };
  },
};

/** Gives the dictionaries a syntax tree to hang the rule on; the rule reads them by itself. */
export const jsonFile = {
  parseForESLint(text) {
    const lines = text.split('\n');
    const loc = { start: { line: 1, column: 0 }, end: { line: lines.length, column: lines.at(-1).length } };
    return {
      ast: { type: 'Program', body: [], tokens: [], comments: [], range: [0, text.length], loc },
    };
  },
};
