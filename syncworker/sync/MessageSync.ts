import { BaseInjectClass } from "../../sdk/index.ts";
import { followCursor } from "./followCursor.ts";
import type { SyncRun } from "./SyncRun.ts";

/** The message centre: read marks and deletions go up, then new messages come down. Its cursor is in the account. */
export class MessageSync extends BaseInjectClass {
  private readonly messages = this.container.get("message.service");

  async sync(run: SyncRun): Promise<void> {
    const accounts = this.context.getAccountService();
    await run.send(() => this.messages.uploadMessages());
    const server = await this.messages.maxVersion();
    const local = this.account.messageVersion;
    if (server <= local) return;
    await followCursor(local, server, {
      downloadPage: (version, count) => this.messages.downloadMessages(version, count),
      storeCursor: (messageVersion) => accounts.updateAccount(this.userGuid, { messageVersion }),
    });
  }
}
