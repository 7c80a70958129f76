import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { CertEntity } from "./CertEntity.ts";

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

  /** @throws OrvSdkError AuthError for a wrong password. */
  async checkPassword(password: string): Promise<void> {
    await this.certs.getAndCheck(password, this.kb.bizGuid);
  }
}
