import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { KbEntity } from "./KbEntity.ts";

/** What pages do with the list of knowledge bases. What is changed on the server shows at the next read of the list. */
export class KbApi extends BaseInjectClass {
  private readonly kbs = this.container.get("kb.service");
  private readonly server = this.kbs.kbServer;

  readonly updateKbInfo = this.server.updateKb.bind(this.server);
  readonly deleteKb = this.server.deleteKb.bind(this.server);
  readonly quitKb = this.server.quitKb.bind(this.server);
  readonly inviteKb = this.server.inviteKb.bind(this.server);
  readonly getKbInvite = this.server.getKbInvite.bind(this.server);
  readonly updateKbInvite = this.server.updateKbInvite.bind(this.server);

  async getPersonalKb(): Promise<KbEntity | undefined> {
    return this.kbs.getKb(this.account.kbGuid);
  }

  /** The stored list; the server's when asked for, and before the account's first sync. */
  async getKbs(remote = false): Promise<KbEntity[]> {
    try {
      return await this.kbs.getKbs(remote || !this.account.lastAsSync);
    } catch (err) {
      // A start without network before the first sync goes by what the sign-in has stored.
      if (remote || !OrvSdkError.isNetworkError(err)) throw err;
      return this.kbs.getKbs();
    }
  }

  getKb(kbGuid: string): Promise<KbEntity | undefined> {
    return this.kbs.getKb(kbGuid);
  }

  /** Changes the stored record only. */
  updateKb(kb: KbEntity): Promise<void> {
    return this.kbs.updateKb(kb.kbGuid, kb.toPlain());
  }
}
