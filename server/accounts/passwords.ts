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
/** Files are written by the same four threads, so a flood of sign-ups must leave some of them free. */
const MOST_AT_ONCE = 2;

const derive = limitAsync((password: string, salt: string, cost: Cost): Promise<Buffer> => {
  return new Promise((resolve, reject) => {
    const options = { ...cost, maxmem: 256 * cost.N * cost.r };
    scrypt(password.normalize(), salt, KEY_BYTES, options, (error, key) => (error ? reject(error) : resolve(key)));
  });
}, MOST_AT_ONCE);

/** The result names its cost, so that the cost can rise without locking anybody out. */
export async function hashPassword(password: string, cost = COST): Promise<string> {
  const salt = randomBytes(16).toString("base64");
  const key = await derive(password, salt, cost);
  return ["scrypt", cost.N, cost.r, cost.p, salt, key.toString("base64")].join("$");
}

export async function isPassword(password: string, hash: string): Promise<boolean> {
  const [, N, r, p, salt = "", key = ""] = hash.split("$");
  const derived = await derive(password, salt, { N: Number(N), r: Number(r), p: Number(p) });
  return timingSafeEqual(derived, Buffer.from(key, "base64"));
}
