/** What the settings of lists are made of, which every user starts with. */

export const set = (label: string, fields: string) => ({ label, fields, value: true });
export const group = (name: string, label: string, fields: string, orderBy = fields) => ({
  name,
  label,
  fields,
  orderBy,
});
export const state = (value: number) => ({ tipo: 'estado', value });
export const option = (label: string) => ({ label, value: true });

export const SEARCH_BAR = {
  itemsPerPage: 100,
  splitPipeWords: true,
  concatPipeWords: 'AND',
  ignoreCase: true,
};

export const VIEW = {
  current: 'list-table',
  visible: true,
  values: {
    items: { name: 'list-items', label: 'listSettings.vistaLista' },
    tabla: { name: 'list-table', label: 'listSettings.vistaTabla' },
  },
};

/** The rows in one state; the label says it all. */
export const inState = (name: string, label: string, value: number, clauses: unknown) => ({
  name,
  label,
  icon: state(value),
  search: { info: label, clauses },
});

const [YEAR, MONTH] = [0, 1].map((at) => `matchWords(getLocalISOString())[${at}]`);
/** What is of this month, whenever somebody asks. */
export const ofThisMonth = (field: string) => `['${field}', '>=', ${YEAR} + '-' + ${MONTH} + '-01']`;
