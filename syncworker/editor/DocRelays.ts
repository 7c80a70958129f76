import { BaseInjectClass, isMessageOfType } from "../../sdk/index.ts";
import type { WantedFiles } from "./WantedFiles.ts";

const EDITOR_SYNC = "orv-ds-editor-sync-doc";
const DEFAULT_TIMEOUT_MS = 20_000;

interface EditorSyncAnswer {
  type: typeof EDITOR_SYNC;
  ksURL?: string;
  appId: string;
  docId: string;
  success: boolean;
  /** The names of those that this device is to have without a network. */
  pictures?: string[];
}

interface PendingSync {
  outcome: Promise<boolean>;
  settle(success: boolean): void;
}

/**
 * What the sync needs of the editors. The main window alone has the block editor and the index of links. Every page hears
 * these messages; the others ignore them. `appId` is the guid of a knowledge base, `docId` that of a note.
 */
export class DocRelays extends BaseInjectClass {
  private readonly pending = new Map<string, PendingSync>();

  /**
   * Has the editor bring a co-edited note's offline copy and the editing service together. Calls for a note that is
   * already being synced share that outcome.
   * @param upload True sends the local edits, false fetches the server's document.
   * @returns False when it failed, or when no answer came in time.
   */
  readonly syncEditorDoc = async (
    ksURL: string,
    appId: string,
    docId: string,
    upload: boolean,
    timeout = DEFAULT_TIMEOUT_MS,
  ): Promise<boolean> => {
    const key = `${appId}:${docId}`;
    const shared = this.pending.get(key);
    if (shared) return shared.outcome;
    const outcome = this.expectAnswer(key, timeout);
    await this.context.platform.postToPages({ type: EDITOR_SYNC, ksURL, appId, docId, upload, timeout });
    return outcome;
  };

  /** Brings the files of a co-edited note to the editing service, if that is possible now. The worker sets it. */
  sendFiles: (appId: string, docId: string) => Promise<void> = async () => {};

  /** The files of co-edited notes that are to be on this device. The worker sets it. */
  wantedFiles: Pick<WantedFiles, "add" | "fetch"> | undefined;

  /** A note that isn't co-edited was downloaded, or is about to be uploaded. */
  readonly syncNormalDoc = (appId: string, docId: string, title: string, version: number): Promise<void> =>
    this.context.platform.postToPages({ type: "orv-ds-normal-sync-doc", appId, docId, title, version });

  readonly deleteDoc = (appId: string, docId: string): Promise<void> =>
    this.context.platform.postToPages({ type: "orv-ds-delete-doc", appId, docId });

  /** Takes the main window's answer to `syncEditorDoc`. One that comes too late is ignored. */
  async syncEditorDocMessageEventListener(posted: unknown): Promise<void> {
    if (!isMessageOfType<EditorSyncAnswer>(posted, EDITOR_SYNC)) return;
    const { ksURL = "", appId, docId, success, pictures = [] } = posted;
    // Before the note counts as synced, or a worker that is stopped now would forget them.
    if (pictures.length > 0)
      await this.wantedFiles?.add(pictures.map((hash) => ({ baseURL: new URL(ksURL).origin, appId, docId, hash })));
    this.pending.get(`${appId}:${docId}`)?.settle(success);
  }

  private expectAnswer(key: string, timeoutMs: number): Promise<boolean> {
    let resolve: (success: boolean) => void;
    const outcome = new Promise<boolean>((settled) => (resolve = settled));
    const settle = (success: boolean) => {
      clearTimeout(timer);
      this.pending.delete(key);
      resolve(success);
    };
    const timer = setTimeout(settle, timeoutMs, false);
    this.pending.set(key, { outcome, settle });
    return outcome;
  }
}
