import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvCrypto, type RsaKey } from "../core/OrvCrypto.ts";
import { Code, Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { CertEntity } from "./CertEntity.ts";
import { CertRepository } from "./CertRepository.ts";
import { CertServer } from "./CertServer.ts";

const wrongPassword = () => OrvSdkError.error(Code.AuthError, "error password", Extern.Encrypt);

/** Certificates and their passwords. A `bizGuid` means the user's copy of that team's certificate, none the user's own. */
export class CertService extends BaseInjectClass {
  private readonly certs = this.container.get(CertRepository);
  private readonly server = this.container.get(CertServer);

  /** The stored certificate, else the server's, which is then stored. */
  async getCert(bizGuid?: string, remote = false): Promise<CertEntity | undefined> {
    const stored = remote ? undefined : await this.certs.get(bizGuid || this.userGuid);
    if (stored) return stored;
    const cert = await (bizGuid
      ? this.server.downloadUserBizCert(this.userGuid, bizGuid)
      : this.server.downloadUserCert(this.userGuid));
    if (cert) await this.certs.put(cert);
    return cert;
  }

  async ensureCert(bizGuid?: string, remote = false): Promise<CertEntity> {
    const cert = await this.getCert(bizGuid, remote);
    if (!cert) throw OrvSdkError.notFound("no cert", Extern.Encrypt);
    return cert;
  }

  /** The team's own certificate; it is never stored. */
  getBizCert(bizGuid: string): Promise<CertEntity | undefined> {
    return this.server.downloadBizCert(bizGuid);
  }

  async checkPassword(cert: CertEntity, password: string): Promise<boolean> {
    try {
      // About one wrong password in 256 decrypts to noise with a valid padding; none to nothing but digits.
      return /^\d+$/.test(await OrvCrypto.decryptD(cert.d, password));
    } catch (err) {
      this.container.get("common.logger").error("cert password error", { class: "CertService", err });
      return false;
    }
  }

  /**
   * The certificate that accepts the password. The server's is tried too: it may have been changed on another device.
   * @throws OrvSdkError AuthError for a wrong password.
   */
  async getAndCheck(password: string, bizGuid?: string): Promise<CertEntity> {
    const stored = await this.ensureCert(bizGuid);
    if (await this.checkPassword(stored, password)) return stored;
    const newest = await this.ensureCert(bizGuid, true).catch((err: unknown) => {
      if (OrvSdkError.from(err).code === Code.Network) throw wrongPassword();
      throw err;
    });
    if (await this.checkPassword(newest, password)) return newest;
    throw wrongPassword();
  }

  /** Makes the user's certificate, or with the team's password the user's copy of the team's. */
  async initCert(password: string, hint?: string, bizGuid?: string, bizPassword?: string): Promise<void> {
    if (await this.getCert(bizGuid)) throw OrvSdkError.forbid("cert already exists", Extern.Encrypt);
    const { n, e, d } = bizGuid ? await this.unlockTeamKey(bizGuid, bizPassword) : await OrvCrypto.rsaGenerate();
    const userOrBizGuid = bizGuid || this.userGuid;
    const cert = CertEntity.fromPlain({ userOrBizGuid, n, e, d: await OrvCrypto.encryptD(d, password), hint });
    await this.uploadCert(cert, bizGuid);
  }

  async changeCertPassword(oldPassword: string, newPassword: string, bizGuid?: string, hint?: string): Promise<void> {
    const cert = await this.getAndCheck(oldPassword, bizGuid);
    cert.d = await OrvCrypto.encryptD(await OrvCrypto.decryptD(cert.d, oldPassword), newPassword);
    cert.hint = hint ?? cert.hint;
    await this.uploadCert(cert, bizGuid);
  }

  /** Stores the certificate only once the server has it. */
  async uploadCert(cert: CertEntity, bizGuid?: string): Promise<void> {
    await (bizGuid ? this.server.uploadUserBizCert(this.userGuid, bizGuid, cert) : this.server.uploadUserCert(cert));
    await this.certs.put(cert);
  }

  private async unlockTeamKey(bizGuid: string, bizPassword: string | undefined): Promise<Required<RsaKey>> {
    OrvSdkError.checkParam(bizPassword, "no biz password");
    const cert = await this.getBizCert(bizGuid);
    if (!cert) throw OrvSdkError.notFound("no biz cert", Extern.Encrypt);
    if (!(await this.checkPassword(cert, bizPassword))) throw wrongPassword();
    return { n: cert.n, e: cert.e, d: await OrvCrypto.decryptD(cert.d, bizPassword) };
  }
}
