import { createCipheriv, createDecipheriv, createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import type { Database } from "./Database.ts";

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Signs and seals small values with a key that this server made at its first start. */
export class Signer {
  private readonly key: Buffer;

  constructor(db: Database) {
    db.run("INSERT OR IGNORE INTO serverKeys VALUES ('signing', ?)", randomBytes(32).toString("hex"));
    const row = db.get<{ value: string }>("SELECT value FROM serverKeys WHERE name = 'signing'");
    if (!row) throw new Error("The signing key could not be stored.");
    this.key = Buffer.from(row.value, "hex");
  }

  /** A token that is safe in addresses. Its holder can read `payload`, and it is good for this `purpose` alone. */
  sign(purpose: string, payload: unknown): string {
    const body = Buffer.from(JSON.stringify(payload)).toString("base64url");
    return `${body}.${this.mac(`${purpose}.${body}`).toString("base64url")}`;
  }

  /** The payload, or undefined when we did not sign this token for this purpose. */
  verify(purpose: string, token: string): unknown {
    const [body = "", signature = "", ...rest] = token.split(".");
    const expected = Buffer.from(this.mac(`${purpose}.${body}`).toString("base64url"));
    const given = Buffer.from(signature);
    if (rest.length > 0 || given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined;
    return JSON.parse(Buffer.from(body, "base64url").toString());
  }

  /** Encrypts a secret that must be shown to its owner again. */
  seal(text: string): string {
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv("aes-256-gcm", this.mac("seal"), nonce);
    return Buffer.concat([nonce, cipher.update(text), cipher.final(), cipher.getAuthTag()]).toString("base64");
  }

  unseal(sealed: string): string {
    const bytes = Buffer.from(sealed, "base64");
    const decipher = createDecipheriv("aes-256-gcm", this.mac("seal"), bytes.subarray(0, NONCE_BYTES));
    decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
    return Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()]).toString();
  }

  private mac(text: string): Buffer {
    return createHmac("sha256", this.key).update(text).digest();
  }
}
