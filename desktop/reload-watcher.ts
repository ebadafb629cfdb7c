import { watch } from 'node:fs';

/** Calls `reload` once a burst of changes in the folder is over; hidden files and folders don't count. */
export function watchForReload(folder: string, reload: () => void, quiet = 1500): () => void {
  let timer: NodeJS.Timeout | undefined;
  const watcher = watch(folder, { recursive: true }, (_event, path) => {
    if (path?.split(/[\\/]/).some((part) => part.startsWith('.'))) return;
    clearTimeout(timer);
    timer = setTimeout(reload, quiet);
  });
  // A build may remove the folder for a moment.
  watcher.on('error', (error) => console.error(error));
  return () => {
    clearTimeout(timer);
    watcher.close();
  };
}
