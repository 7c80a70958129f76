const DATABASE_PREFIX = "orv-editor-local-storage-";

function openDatabase(name: string): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE_PREFIX + name);
    request.addEventListener("upgradeneeded", () => request.result.createObjectStore(name, { keyPath: "key" }));
    request.addEventListener("success", () => resolve(request.result));
    request.addEventListener("error", () => reject(request.error ?? new Error("cant't open db")));
  });
}

/** Answers only when the transaction is through: a request can succeed and its transaction still fail. */
async function withStore<Result>(
  name: string,
  mode: IDBTransactionMode,
  makeRequest: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await openDatabase(name);
  try {
    const transaction = database.transaction(name, mode);
    const request = makeRequest(transaction.objectStore(name));
    await new Promise((resolve, reject) => {
      transaction.addEventListener("complete", resolve);
      transaction.addEventListener("abort", () => reject(transaction.error ?? new Error("transaction aborted")));
    });
    return request.result;
  } finally {
    database.close();
  }
}

export async function indexedDBSet(name: string, key: string, value: unknown): Promise<void> {
  await withStore(name, "readwrite", (store) => store.put({ key, value }));
}

export async function indexedDBGet(name: string, key: string): Promise<unknown> {
  const record = await withStore<{ value: unknown } | undefined>(name, "readonly", (store) => store.get(key));
  return record?.value;
}
