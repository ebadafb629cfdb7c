/**
 * A row lives a thousand times, and a thousand components take longer to appear than everything else on a list
 * together. So its template holds plain elements: `<i rowIcon="people-outline">` in place of an icon component.
 */
const ROWS = new Set(['listRow', 'listCells', 'listCard']);

export const lightRows = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    /** How many templates of rows are open around the node. */
    let within = 0;
    const isRow = ({ tagName, attributes = [], inputs = [] }) =>
      tagName === 'ng-template' && [...attributes, ...inputs].some(({ name }) => ROWS.has(name));
    return {
      Template: (node) => isRow(node) && within++,
      'Template:exit': (node) => isRow(node) && within--,
      Element(node) {
        const name = node.name ?? '';
        if (!within || !name.startsWith('ion-')) return;
        const { start } = node.sourceSpan;
        const instead = name === 'ion-icon' ? '<i rowIcon="…">' : 'a plain element';
        const message = `A row lives a thousand times: take ${instead} in place of <${name}>.`;
        context.report({ loc: context.sourceCode.getLocFromIndex(start.offset ?? start), message });
      },
    };
  },
};
