import { delay, uniqBy } from "es-toolkit";
import { assert } from "../../../../commons/index.ts";
import type { RecognizedLink } from "../../ot/OtClient.ts";
import type { VersionRecord, VersionUser } from "../../ot/service/records.ts";
import { VersionDialog, type VersionOptions } from "../../version/VersionDialog.ts";
import type { Editor } from "../Editor.ts";

const SAVE_TIMEOUT_MS = 5000;
const SAVE_POLL_MS = 50;

/** Some services list authors as bare texts, which nothing can be done with. */
function authorsOf({ authors = [] }: VersionRecord): VersionUser[] {
  return authors[0]?.userId ? authors : [];
}

/** Puts each run of minor versions, newest first as they come, under the version before it in the list. */
export function groupVersions(versions: readonly VersionRecord[]): VersionRecord[] {
  assert(versions.length > 0, "no versions to group");
  const heads: VersionRecord[] = [];
  for (const entry of versions) {
    const version = { ...entry, authors: authorsOf(entry) };
    const head = heads.at(-1);
    assert(!head || version.version > 0, "only the first version may lack a number");
    if (!head || version.type !== "minor") {
      heads.push(version);
      continue;
    }
    (head.minorVersions ??= []).push(version);
    head.authors = uniqBy([...authorsOf(head), ...version.authors], (author) => author.userId);
  }
  for (const { version, createdBy, authors, source, minorVersions } of heads) {
    if (minorVersions && minorVersions[0]?.version !== version)
      minorVersions.unshift({ version, type: "minor", createdBy, authors, source });
  }
  return heads;
}

/** Newest first. */
export async function getVersions(editor: Editor, options: { groupVersions?: boolean } = {}): Promise<VersionRecord[]> {
  const versions = await editor.otClient.getVersions();
  return options.groupVersions ? groupVersions(versions) : versions;
}

/** Does nothing for a reader. The service replaces the document, and every editor of it shows the result. */
export async function revertVersion(editor: Editor, version: number): Promise<void> {
  if (!editor.isWritable()) return;
  // The service keeps the present state as a version, but only as much of it as has arrived.
  const deadline = Date.now() + SAVE_TIMEOUT_MS;
  while (editor.isDirty() && Date.now() < deadline) await delay(SAVE_POLL_MS);
  if (editor.isDirty()) throw new Error("the latest edits have not been saved yet");
  await editor.otClient.revertVersion(version);
}

/** Without a container the history fills the window. */
export function showVersions(
  editor: Editor,
  container: HTMLElement | null = null,
  options?: VersionOptions,
): VersionDialog {
  const dialog = (editor.versionDialog ??= new VersionDialog(editor));
  dialog.show(container, options);
  return dialog;
}

export function recognizeWebPageLink(editor: Editor, address: string): Promise<RecognizedLink> {
  return editor.isLocal() ? Promise.resolve({ url: address }) : editor.otClient.recognizeLink(address);
}
