import type { MessageData } from "../core/EventMessageEntity.ts";
import type { DocEntity } from "./DocEntity.ts";

/** Delivers a notice of the sync to the pages. */
export type SendNotice = (notice: { action: string; receiver: string; message: MessageData }) => void | Promise<void>;

/** Tells the main window of a note, not a co-edited one, that is about to be uploaded or was downloaded. */
export type AnnounceNote = (kbGuid: string, docGuid: string, title: string, version: number) => Promise<unknown>;

/**
 * Has the main window's editor bring a co-edited note's offline copy and the editing service together.
 * @param upload True sends the local edits, false refreshes the local copy.
 * @returns Whether that succeeded.
 */
export type SyncEditorDoc = (kbServer: string, kbGuid: string, docGuid: string, upload: boolean) => Promise<boolean>;

/** One step of the offline download. Answering true stops it. */
export type OfflineProgress = (done: number, total: number, finished: boolean, doc?: DocEntity) => Promise<boolean>;
