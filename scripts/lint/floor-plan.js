import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';

/**
 * The floor plan as a lint rule:
 *   - core never imports app, and its lower rooms never import the upper ones;
 *   - a service never imports a screen;
 *   - a feature is entered by its front door;
 *   - no import circles (type-only and lazy imports don't count).
 */

export const root = resolve(import.meta.dirname, '../..');
/** Rules of the business know no framework and serve every feature. */
const FRONT_DOOR = /\.(model|schema|service|routes)$|\/reglas\//;
const SCREEN = /\.(page|modal|popover)$/;

/** Rooms of core, lowest first. A room may use its own floor and the ones below. */
const FLOORS = [
  ['util', 'constants', 'config'],
  ['base', 'plugins', 'api', 'entity', 'localization', 'themes', 'auth', 'realtime'],
  ['pages', 'controls', 'widgets', 'help'],
];
/** A component stands on the top floor wherever it lies: the room's services load it when they show it. */
const floorOf = (file) =>
  /\.component\.ts$/.test(file)
    ? FLOORS.length - 1
    : FLOORS.findIndex((rooms) => rooms.includes(file.split('/')[1]));

const IMPORT = /(?:^|\n)\s*(?:import|export)\s+(?!type\b)(?:[^'";]*?\sfrom\s+)?['"]([^'"]+)['"]/g;

function resolveImport(from, text) {
  let base;
  if (text.startsWith('@core/')) base = join(root, 'core', text.slice(6));
  else if (text.startsWith('@app/')) base = join(root, 'app', text.slice(5));
  else if (text.startsWith('.')) base = resolve(dirname(from), text);
  else return null;
  const found = [base, `${base}.ts`, join(base, 'index.ts')].find(
    (f) => existsSync(f) && statSync(f).isFile(),
  );
  return found ?? null;
}

/** Every value import between our own files, read once per lint run. */
let graph;
export function importGraph() {
  if (graph) return graph;
  graph = new Map();
  const visit = (dir) => {
    for (const entry of readdirSync(dir, { withFileTypes: true })) {
      const path = join(dir, entry.name);
      if (entry.isDirectory()) visit(path);
      else if (path.endsWith('.ts') && !path.endsWith('.spec.ts')) {
        const targets = [...readFileSync(path, 'utf8').matchAll(IMPORT)].map((m) =>
          resolveImport(path, m[1]),
        );
        graph.set(path, new Set(targets.filter(Boolean)));
      }
    }
  };
  for (const room of ['core', 'app', 'sandbox']) visit(join(root, room));
  return graph;
}

/** The shortest way from one file back to another, or nothing. */
function wayBack(from, to) {
  const previous = new Map([[from, null]]);
  const queue = [from];
  for (const file of queue) {
    if (file === to) {
      const way = [];
      for (let step = file; step; step = previous.get(step)) way.unshift(relative(root, step));
      return way;
    }
    for (const next of importGraph().get(file) ?? []) {
      if (!previous.has(next)) {
        previous.set(next, file);
        queue.push(next);
      }
    }
  }
  return null;
}

const featureOf = (file) => {
  const parts = file.split('/');
  return parts.length > 2 ? parts[1] : null;
};

function complaint(file, target, typeOnly) {
  const from = relative(root, file).split(sep).join('/');
  const to = relative(root, target).split(sep).join('/');
  const bare = to.replace(/\.ts$/, '');
  if (from.startsWith('core/')) {
    if (to.startsWith('app/')) return `core knows nothing of app (${to}).`;
    const [own, other] = [floorOf(from), floorOf(to)];
    if (!typeOnly && own >= 0 && other > own)
      return `${from.split('/')[1]} stands below ${to.split('/')[1]}.`;
  }
  if (typeOnly) return null;
  if (/\.service\.ts$/.test(from) && SCREEN.test(bare))
    return `A service opens ${to} by its route, with openPage.`;
  if (from.startsWith('app/') && to.startsWith('app/') && featureOf(from)) {
    const entered = featureOf(to);
    if (entered && entered !== featureOf(from) && !FRONT_DOOR.test(bare) && !bare.includes('/shared/')) {
      return `Enter ${entered} by its model, schema, service, routes or rules, not by ${to}.`;
    }
  }
  const way = wayBack(target, file);
  return way && target !== file ? `Import circle: ${[from, ...way].join(' → ')}.` : null;
}

export const floorPlan = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = context.filename;
    const check = (node) => {
      // What specs share, they may share with those of other features.
      if (!node.source || /(\.spec|\/testing)\.ts$/.test(file)) return;
      const target = resolveImport(file, node.source.value);
      if (!target) return;
      const typeOnly = node.importKind === 'type' || node.exportKind === 'type';
      const message = complaint(file, target, typeOnly);
      if (message) context.report({ node, message });
    };
    return { ImportDeclaration: check, ExportNamedDeclaration: check, ExportAllDeclaration: check };
  },
};
