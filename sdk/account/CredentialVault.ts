import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvTools } from "../core/OrvTools.ts";

const { stringToArrayBuffer: toBytes, arrayBufferToString: toText } = OrvTools;
const IV_BYTES = 12;

/** Keeps sign-in credentials unreadable in the database. The stored form is Base64 of vector, ".", and AES-GCM text. */
export class CredentialVault extends BaseInjectClass {
  async protect(credential: string): Promise<string> {
    const key = await this.context.platform.credentialKey();
    const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
    const sealed = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, toBytes(credential));
    return `${toText(iv, "base64")}.${toText(sealed, "base64")}`;
  }

  /** @returns Nothing when the credential was protected with a key that this installation no longer has. */
  async reveal(stored: string): Promise<string | undefined> {
    const key = await this.context.platform.credentialKey();
    const [iv = "", sealed = ""] = stored.split(".");
    try {
      const cipher = { name: "AES-GCM", iv: toBytes(iv, "base64") };
      return toText(await crypto.subtle.decrypt(cipher, key, toBytes(sealed, "base64")));
    } catch {
      return undefined;
    }
  }
}
