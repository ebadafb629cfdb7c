/** A small key-value store that keeps structured values between runs. */
export interface KeyValueStore {
  get(key: string): Promise<unknown>;
  set(key: string, value: unknown): Promise<void>;
  /** The value that is there, or else the given one, which stays: also when two windows ask at once. */
  keep<T>(key: string, value: T): Promise<T>;
  delete(key: string): Promise<void>;
  keys(): Promise<string[]>;
}

const TABLE = 'values';

/** Opens the browser's database; where there is none, values last as long as the page. */
export async function openDatabase(name: string): Promise<KeyValueStore> {
  if (typeof indexedDB === 'undefined') return memoryStore();
  let opened: Promise<IDBDatabase> | undefined;
  // Whoever clears the browser's data closes it under the open page, which goes on with an empty one.
  const open = () => (opened ??= connect(name, () => (opened = undefined)));
  await open();

  const read = async <T>(ask: (table: IDBObjectStore) => IDBRequest<T>) => {
    const database = await open();
    return answerOf(ask(database.transaction(TABLE).objectStore(TABLE)));
  };
  const write = async (change: (table: IDBObjectStore) => void) => {
    const database = await open();
    await new Promise<void>((resolve, reject) => {
      const transaction = database.transaction(TABLE, 'readwrite');
      transaction.addEventListener('complete', () => resolve());
      transaction.addEventListener('abort', () => reject(transaction.error));
      change(transaction.objectStore(TABLE));
    });
  };

  return {
    get: (key) => read((table) => table.get(key)),
    set: (key, value) => write((table) => table.put(value, key)),
    async keep<T>(key: string, value: T) {
      let kept = value;
      await write((table) => {
        const found = table.get(key);
        found.addEventListener('success', () => {
          if (found.result === undefined) table.put(value, key);
          else kept = found.result as T;
        });
      });
      return kept;
    },
    delete: (key) => write((table) => table.delete(key)),
    keys: async () => (await read((table) => table.getAllKeys())).map(String),
  };
}

async function connect(name: string, closed: () => void): Promise<IDBDatabase> {
  const opening = indexedDB.open(name, 1);
  opening.addEventListener('upgradeneeded', () => opening.result.createObjectStore(TABLE));
  const database = await answerOf(opening);
  database.addEventListener('close', closed);
  database.addEventListener('versionchange', () => {
    database.close();
    closed();
  });
  return database;
}

function answerOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error));
  });
}

function memoryStore(): KeyValueStore {
  const values = new Map<string, unknown>();
  return {
    get: async (key) => structuredClone(values.get(key)),
    set: async (key, value) => void values.set(key, structuredClone(value)),
    async keep<T>(key: string, value: T) {
      if (!values.has(key)) values.set(key, value);
      return values.get(key) as T;
    },
    delete: async (key) => void values.delete(key),
    keys: async () => [...values.keys()],
  };
}
