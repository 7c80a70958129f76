import { debounce } from "es-toolkit";
import { withoutExtraMarks } from "../../../base/index.ts";
import type { DocApi } from "../../../sdk/index.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { NoteKey } from "./noteUpdates.ts";
import { leaveUnwrittenTitle } from "./unwrittenTitles.ts";

const ANNOUNCE_DELAY_MS = 500;

/**
 * Keeps a note's record in step with the title that is being typed. The title is stored at once, since the window may
 * close at any moment; only the lists and the sync wait for a pause.
 */
export class TitleWriter {
  private latest = "";
  private isWriting = false;
  /** Titles on the way to the latest, which a record that was read meanwhile may show. */
  private readonly written = new Set<string>();

  private readonly announce = debounce(() => {
    logFailure(this.docApi.refreshDocList(this.note.docGuid), "Failed to refresh the note list");
    this.docApi.startSyncKb(this.note.docGuid);
    this.onAnnounced();
  }, ANNOUNCE_DELAY_MS);

  constructor(
    private readonly docApi: DocApi,
    private readonly note: NoteKey,
    private readonly onAnnounced: () => void,
  ) {}

  write(title: string): void {
    this.latest = withoutExtraMarks(title);
    if (!this.isWriting) logFailure(this.writeAll(), "Failed to store the note's title");
  }

  /** Whether a record shows the typing as it was a moment ago. */
  isAheadOf(recorded: string): boolean {
    if (recorded === this.latest) this.written.clear();
    return this.written.has(recorded);
  }

  private async writeAll(): Promise<void> {
    const leave = () => leaveUnwrittenTitle(this.note, this.latest);
    window.addEventListener("pagehide", leave);
    this.isWriting = true;
    try {
      // Keys that come during a write share the next one.
      for (let written: string | undefined; written !== this.latest;) {
        written = this.latest;
        this.written.add(written);
        await this.docApi.updateDocInfo(this.note.docGuid, { title: written }, false);
        this.announce();
      }
    } finally {
      this.isWriting = false;
      window.removeEventListener("pagehide", leave);
    }
  }
}
