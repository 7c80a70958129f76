import { OrvSdkError } from "../../sdk/index.ts";

/** What the steps of one sync tell those after them. */
export class SyncRun {
  /**
   * The server's versions, read before the sync, no longer say whether there is something to download. A record that
   * goes up alone is joined with a body that this device may have passed over, and a note that goes up after its
   * deletion brings its attachments and parameters back from the trash.
   */
  serverMoved = false;
  /** Why something couldn't be sent. The sync fails with the first of these when all else is done. */
  failure: OrvSdkError | undefined;

  /** What others wrote must not wait for what can't be sent, whatever the reason. */
  async send(upload: () => Promise<boolean | void>): Promise<void> {
    try {
      if (await upload()) this.serverMoved = true;
    } catch (error) {
      if (OrvSdkError.isAccountNotMatchError(error)) throw error;
      this.failure ??= OrvSdkError.from(error);
      // Others may have gone up.
      this.serverMoved = true;
    }
  }
}
