import { createCipheriv, createDecipheriv, createHmac, randomBytes } from "node:crypto";
import { join } from "node:path";
import type { FileLog } from "../start/FileLog.ts";
import type { CredentialStore } from "../shell/Shell.ts";
import { readJsonFile, writeJsonFile } from "./jsonFile.ts";

const VECTOR_BYTES = 12;
const TAG_BYTES = 16;

/** The one secret of this installation, from which the keys for stored passwords are derived. */
export class Secrets {
  private readonly path: string;
  private secret: string | undefined;

  constructor(
    userDataDir: string,
    private readonly store: CredentialStore,
    private readonly log: FileLog,
  ) {
    this.path = join(userDataDir, store.fileName);
  }

  /** 32 bytes, always the same for one purpose. */
  deriveKey(purpose: string): Uint8Array {
    this.secret ??= this.load();
    return derive(this.secret, purpose);
  }

  seal(text: string): string {
    const vector = randomBytes(VECTOR_BYTES);
    const cipher = createCipheriv("aes-256-gcm", this.deriveKey("settings"), vector);
    return Buffer.concat([vector, cipher.update(text), cipher.final(), cipher.getAuthTag()]).toString("base64");
  }

  /** @throws when the text was sealed under a secret that can't be read. */
  unseal(sealed: string): string {
    try {
      return decrypt(sealed, this.deriveKey("settings"));
    } catch (error) {
      const { token } = readJsonFile(this.path, this.log);
      if (typeof token !== "string") throw error;
      return decrypt(sealed, derive(this.store.unprotect(token), "settings"));
    }
  }

  private load(): string {
    const stored = readJsonFile(this.path, this.log);
    const { secret, token } = stored;
    if (typeof secret === "string") return secret;
    if (typeof token === "string") {
      try {
        return this.store.unprotect(token);
      } catch (error) {
        this.log.error("the credential store withholds our secret; another one takes its place: ", error);
      }
    }
    return this.create(stored);
  }

  /** Stays in use also when the store gives the former one again: else each would make the other's passwords unreadable. */
  private create(stored: Record<string, unknown>): string {
    const secret = randomBytes(32).toString("base64url");
    const token = this.store.protect(secret);
    if (token === undefined) this.log.info(`the secret is kept in ${this.path}, for its owner only`);
    writeJsonFile(this.path, token === undefined ? { ...stored, secret } : { token });
    return secret;
  }
}

function derive(secret: string, purpose: string): Uint8Array {
  return createHmac("sha256", secret).update(purpose).digest();
}

function decrypt(sealed: string, key: Uint8Array): string {
  const bytes = Buffer.from(sealed, "base64");
  const decipher = createDecipheriv("aes-256-gcm", key, bytes.subarray(0, VECTOR_BYTES));
  decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
  return Buffer.concat([decipher.update(bytes.subarray(VECTOR_BYTES, -TAG_BYTES)), decipher.final()]).toString();
}
