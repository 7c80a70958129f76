import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { limitAsync } from "es-toolkit";

export interface Cost {
  N: number;
  r: number;
  p: number;
}

const COST: Cost = { N: 2 ** 15, r: 8, p: 1 };
/** Tests sign in thousands of times, and on a server with test controls no account is safe anyway. */
export const TEST_COST: Cost = { N: 16, r: 8, p: 1 };
const KEY_BYTES = 32;
/**
 * One at a time each for new passwords and for those that are checked: a flood of sign-ups must neither keep people from
 * signing in, nor take all of the few threads that also write to the disk.
 */
const [deriveNew, deriveGiven] = [limitAsync(derive, 1), limitAsync(derive, 1)];

/** The result names its cost, so that the cost can rise without locking anybody out. */
export async function hashPassword(password: string, cost = COST): Promise<string> {
  const salt = randomBytes(16).toString("base64");
  const key = await deriveNew(password, salt, cost);
  return ["scrypt", cost.N, cost.r, cost.p, salt, key.toString("base64")].join("$");
}

export async function isPassword(password: string, hash: string): Promise<boolean> {
  const [, N, r, p, salt = "", key = ""] = hash.split("$");
  const derived = await deriveGiven(password, salt, { N: Number(N), r: Number(r), p: Number(p) });
  return timingSafeEqual(derived, Buffer.from(key, "base64"));
}

function derive(password: string, salt: string, cost: Cost): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const options = { ...cost, maxmem: 256 * cost.N * cost.r };
    scrypt(password.normalize(), salt, KEY_BYTES, options, (error, key) => (error ? reject(error) : resolve(key)));
  });
}
