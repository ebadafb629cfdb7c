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
  const opening = indexedDB.open(name, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(TABLE);
  const database = await answerOf(opening);

  const read = <T>(ask: (table: IDBObjectStore) => IDBRequest<T>) =>
    answerOf(ask(database.transaction(TABLE).objectStore(TABLE)));
  const write = (change: (table: IDBObjectStore) => void) =>
    new Promise<void>((resolve, reject) => {
      const transaction = database.transaction(TABLE, 'readwrite');
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
      change(transaction.objectStore(TABLE));
    });

  return {
    get: (key) => read((table) => table.get(key)),
    set: (key, value) => write((table) => table.put(value, key)),
    async keep<T>(key: string, value: T) {
      let kept = value;
      await write((table) => {
        const found = table.get(key);
        found.onsuccess = () => {
          if (found.result === undefined) table.put(value, key);
          else kept = found.result as T;
        };
      });
      return kept;
    },
    delete: (key) => write((table) => table.delete(key)),
    keys: async () => (await read((table) => table.getAllKeys())).map(String),
  };
}

function answerOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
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
