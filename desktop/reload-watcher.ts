import { type FSWatcher, watch } from 'node:fs';

/** Calls `reload` once a burst of changes in the folder is over; hidden files and folders don't count. */
export function setupReloadWatcher(folder: string, reload: () => void, quiet = 1500): () => void {
  let watcher: FSWatcher | undefined;
  let timer: NodeJS.Timeout | undefined;
  const wait = (next: () => void) => {
    clearTimeout(timer);
    timer = setTimeout(next, quiet);
  };
  // A build may put a new folder in the place of the old one, so each reload looks at the folder anew.
  const begin = () => {
    watcher?.close();
    try {
      watcher = watch(folder, { recursive: true }, (_event, path) => {
        if (!path?.split(/[\\/]/).some((part) => part.startsWith('.'))) wait(finish);
      });
      watcher.on('error', () => wait(begin));
    } catch {
      wait(begin);
    }
  };
  const finish = () => {
    reload();
    begin();
  };
  begin();
  return () => {
    clearTimeout(timer);
    watcher?.close();
  };
}
