import { debounce } from "es-toolkit";
import type { DocApi } from "../../../sdk/index.ts";
import { logFailure } from "../../store/logFailure.ts";

const ANNOUNCE_DELAY_MS = 500;

/**
 * Keeps a note's record in step with the title that is being typed. The title is stored at once, since the window may
 * close at any moment; only the lists and the sync wait for a pause.
 */
export class TitleWriter {
  /** Typed while the write before was under way. */
  private unwritten: string | undefined;
  private isWriting = false;

  private readonly announce = debounce(() => {
    logFailure(this.docApi.refreshDocList(this.docGuid), "Failed to refresh the note list");
    this.docApi.startSyncKb(this.docGuid);
    this.onAnnounced();
  }, ANNOUNCE_DELAY_MS);

  constructor(
    private readonly docApi: DocApi,
    private readonly docGuid: string,
    private readonly onAnnounced: () => void,
  ) {}

  write(title: string): void {
    this.unwritten = title;
    if (!this.isWriting) logFailure(this.writeAll(), "Failed to store the note's title");
  }

  private async writeAll(): Promise<void> {
    this.isWriting = true;
    try {
      for (let title = this.unwritten; title !== undefined; title = this.unwritten) {
        this.unwritten = undefined;
        await this.docApi.updateDocInfo(this.docGuid, { title }, false);
        this.announce();
      }
    } finally {
      this.isWriting = false;
    }
  }
}
