const ALPHABET = "1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_";
const ID_LENGTH = 9;

const pool = new Uint8Array(1024);
let used = pool.length;

function randomByte(): number {
  if (used === pool.length) {
    crypto.getRandomValues(pool);
    used = 0;
  }
  return pool[used++] ?? 0;
}

/** A new id for a block, container, box, comment or list group: "_" and 8 random characters. */
export function genId(): string {
  let id = "_";
  // The 64th value has no character and is drawn again, which keeps the other 63 equally likely.
  while (id.length < ID_LENGTH) id += ALPHABET.charAt(randomByte() % 64);
  return id;
}
