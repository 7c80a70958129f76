import {
  Action,
  BaseInjectClass,
  type KbEntity,
  type MessageData,
  OrvSdkError,
  WorkerMessageClient,
} from "../../sdk/index.ts";

const LOG_CLASS = "Sync";

/** How many knowledge bases of a user are synced, or downloaded, side by side. */
export const KBS_AT_ONCE = 4;

/** What the parts of a user's sync share: the log, the notices to the pages and the knowledge bases. */
export abstract class SyncComponent extends BaseInjectClass {
  protected readonly kbService = this.container.get("kb.service");
  protected readonly settingsService = this.container.get("settings.service");
  protected readonly messageClient = this.container.get(WorkerMessageClient);
  private readonly logger = this.container.get("common.logger");

  protected debug(message: string): void {
    this.logger.debug(message, { class: LOG_CLASS });
  }

  protected info(message: string): void {
    this.logger.info(message, { class: LOG_CLASS });
  }

  /** A sign-out ends all work with an error, but that is no failure and is not logged as one. */
  protected error(message: string, err: unknown): void {
    if (!OrvSdkError.isAccountNotMatchError(err)) this.logger.error(message, { class: LOG_CLASS, err });
  }

  protected notifyUser(action: string, data?: MessageData): Promise<void> {
    return this.messageClient.send2renderer(action, this.userGuid, data);
  }

  protected notifyKb(action: string, kbGuid: string): Promise<void> {
    return this.messageClient.send2renderer(action, kbGuid);
  }

  protected async ensureKb(kbGuid: string): Promise<KbEntity> {
    const kb = await this.kbService.getKb(kbGuid);
    OrvSdkError.assert(kb, `no kb: ${kbGuid}`);
    return kb;
  }

  /** Changes the stored record and has the pages read it again. */
  protected async updateKb(kbGuid: string, changes: Partial<KbEntity>): Promise<void> {
    await this.kbService.updateKb(kbGuid, changes);
    await this.notifyUser(Action.User.UpdateKb, { kbGuid });
  }
}
