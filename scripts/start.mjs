import { buildClient, installPackages, Unprepared } from './prepare.mjs';

/**
 * npm start                                  the console's window, on the back-end that environment.json names
 * npm start -- --sandbox                     the same on the sandbox, which also serves when no back-end is named
 * npm start -- --no-window --port 4300       page, REST and channel on one port, for any browser
 * npm run dev                                the same, renewed with every change, also of the sandbox
 */
// Whoever ends npm ends the shell that it started, and not this program.
if (process.env.npm_lifecycle_event) {
  const { ppid } = process;
  setInterval(() => process.ppid === ppid || process.exit(), 1000).unref();
}

try {
  installPackages();
  if (!process.argv.includes('--dev')) buildClient();
  const { register } = await import('tsx/esm/api');
  register();
  const { openConsole } = await import('./console.ts');
  await openConsole(process.argv.slice(2));
} catch (error) {
  const isOurs = error instanceof Unprepared || error.code?.startsWith('ERR_PARSE_ARGS');
  console.error(isOurs ? error.message : error);
  process.exit(1);
}
