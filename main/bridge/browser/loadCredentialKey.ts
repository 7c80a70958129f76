const STORE = "keys";
const KEY_NAME = "credential";

function resultOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.addEventListener("success", () => resolve(request.result));
    request.addEventListener("error", () => reject(request.error));
  });
}

/** A browser has no credential store for pages. The nearest thing is a stored key that no script can read out. */
export async function loadCredentialKey(): Promise<CryptoKey> {
  const fresh = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
  const opening = indexedDB.open("orv-bridge");
  opening.addEventListener("upgradeneeded", () => opening.result.createObjectStore(STORE));
  const db = await resultOf(opening);
  try {
    // One transaction, so that two pages that start together end up with the same key.
    const store = db.transaction(STORE, "readwrite").objectStore(STORE);
    const stored = (await resultOf(store.get(KEY_NAME))) as CryptoKey | undefined;
    if (!stored) await resultOf(store.add(fresh, KEY_NAME));
    return stored ?? fresh;
  } finally {
    db.close();
  }
}
