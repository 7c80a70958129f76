import { createCipheriv, createDecipheriv, createHash, generateKeyPair } from "node:crypto";
import { promisify } from "node:util";
import { ApiError, CODE } from "../http/ApiError.ts";
import type { Database } from "../store/Database.ts";

// Key size, vector and key derivation are the stored form of certificates, which every client reads.
const MODULUS_BITS = 1024;
const VECTOR = Buffer.from("9e4b7d2a6c1f8e3d");

/** An RSA key pair in decimal digits. `d` is encrypted with a password that we never store. */
interface Cert {
  n: string;
  e: string;
  d: string;
  hint: string;
}

/** The certificates with which users and teams protect notes. */
export class Certs {
  constructor(private readonly db: Database) {}

  get(ownerGuid: string): Cert | undefined {
    return this.db.get("SELECT n, e, d, hint FROM certs WHERE ownerGuid = ?", ownerGuid);
  }

  /** Password and hint may change, the key never: every note sealed with the old one would be lost. */
  put(ownerGuid: string, cert: Cert): void {
    const stored = this.get(ownerGuid);
    if (stored && stored.n !== cert.n) throw ApiError.invalid("A certificate already exists");
    this.db.upsert("certs", { ownerGuid, ...cert });
  }

  async generate(ownerGuid: string, password: string, hint: string): Promise<void> {
    const { privateKey } = await promisify(generateKeyPair)("rsa", { modulusLength: MODULUS_BITS });
    const { n, e, d } = privateKey.export({ format: "jwk" });
    this.put(ownerGuid, { n: decimal(n), e: decimal(e), d: encrypt(decimal(d), password), hint });
  }

  changePassword(ownerGuid: string, oldPassword: string, newPassword: string, hint: string | undefined): void {
    const cert = this.get(ownerGuid);
    if (!cert) throw ApiError.missing("The certificate");
    const d = decrypt(cert.d, oldPassword);
    // One wrong password in 256 gets past the padding, so look at what came out.
    if (!/^\d+$/.test(d)) throw new ApiError(CODE.wrongPassword, "Invalid password");
    this.put(ownerGuid, { ...cert, d: encrypt(d, newPassword), hint: hint ?? cert.hint });
  }
}

function decimal(base64url = ""): string {
  return BigInt(`0x${Buffer.from(base64url, "base64url").toString("hex")}`).toString();
}

function keyOf(password: string): Buffer {
  return Buffer.from(createHash("md5").update(password).digest("hex"));
}

function encrypt(text: string, password: string): string {
  const cipher = createCipheriv("aes-256-cbc", keyOf(password), VECTOR);
  return Buffer.concat([cipher.update(text), cipher.final()]).toString("base64");
}

function decrypt(encrypted: string, password: string): string {
  const decipher = createDecipheriv("aes-256-cbc", keyOf(password), VECTOR);
  try {
    return Buffer.concat([decipher.update(encrypted, "base64"), decipher.final()]).toString();
  } catch {
    throw new ApiError(CODE.wrongPassword, "Invalid password");
  }
}
