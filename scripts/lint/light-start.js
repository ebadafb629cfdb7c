import { join } from 'node:path';
import { importGraph, root } from './floor-plan.js';

/**
 * Whatever the login screen loads takes the screen kit piece by piece: an import of the whole kit brings along
 * every component that any page uses.
 */
const FIRST_SCREEN = ['app/main.ts', 'app/login/login.page.ts'];
const KIT = '@ionic/angular';

let loaded;
function loadedAtStart() {
  if (loaded) return loaded;
  const queue = FIRST_SCREEN.map((file) => join(root, file));
  loaded = new Set(queue);
  for (const file of queue) {
    for (const next of importGraph().get(file) ?? []) {
      if (loaded.has(next)) continue;
      loaded.add(next);
      queue.push(next);
    }
  }
  return loaded;
}

const isValue = (node) =>
  node.importKind !== 'type' && node.specifiers.some((specifier) => specifier.importKind !== 'type');

export const lightStart = {
  meta: { type: 'problem', schema: [] },
  create: (context) => ({
    ImportDeclaration(node) {
      if (node.source.value !== KIT || !isValue(node) || !loadedAtStart().has(context.filename)) return;
      const message = `The login screen loads this file: import from '${KIT}/ion-button' and the like.`;
      context.report({ node, message });
    },
  }),
};
