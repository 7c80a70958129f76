import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvCrypto } from "../core/OrvCrypto.ts";
import { OrvTools, type Bytes } from "../core/OrvTools.ts";
import type { CertEntity } from "./CertEntity.ts";

const KEY_BYTES = 32;

/** A key that anybody may make, but only the certificate's password gives back. */
export interface WrappedKey {
  bytes: Bytes;
  /** Base64. */
  wrapped: string;
}

/** The certificate of one knowledge base, for pages: its team's when it has one, else the user's own. */
export class CertApi extends BaseInjectClass {
  private readonly certs = this.container.get("cert.service");

  async getCert(): Promise<CertEntity | undefined> {
    return this.certs.getCert(this.kb.bizGuid);
  }

  /** @param teamPassword Needed in a team's knowledge base. */
  async initCert(password: string, hint?: string, teamPassword?: string): Promise<void> {
    await this.certs.initCert(password, hint, this.kb.bizGuid, teamPassword);
  }

  async updateCertPassword(oldPassword: string, newPassword: string, hint?: string): Promise<void> {
    await this.certs.changeCertPassword(oldPassword, newPassword, this.kb.bizGuid, hint);
  }

  async createKey(): Promise<WrappedKey> {
    const bytes = crypto.getRandomValues(new Uint8Array(KEY_BYTES));
    const sealed = await OrvCrypto.rsaEncrypt(await this.certs.ensureCert(this.kb.bizGuid), bytes);
    return { bytes, wrapped: OrvTools.arrayBufferToString(sealed, "base64") };
  }

  async openKey(wrapped: string, password: string): Promise<Bytes> {
    const { n, e, d } = await this.certs.getAndCheck(password, this.kb.bizGuid);
    const key = { n, e, d: await OrvCrypto.decryptD(d, password) };
    return OrvCrypto.rsaDecrypt(key, OrvTools.stringToArrayBuffer(wrapped, "base64"));
  }

  /** @throws OrvSdkError AuthError for a wrong password. */
  async checkPassword(password: string): Promise<void> {
    await this.certs.getAndCheck(password, this.kb.bizGuid);
  }
}
