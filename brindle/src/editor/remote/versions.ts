import { uniqBy } from "es-toolkit";
import { assert } from "../../../../commons/index.ts";
import type { RecognizedLink } from "../../ot/OtClient.ts";
import type { VersionRecord, VersionUser } from "../../ot/service/records.ts";
import { VersionDialog, type VersionOptions } from "../../version/VersionDialog.ts";
import type { Editor } from "../Editor.ts";

/** A new note may first have to reach the service. */
const SENDING_TIMEOUT_MS = 20_000;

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

/** The service makes a version only of what has arrived. */
async function ensureSent(editor: Editor): Promise<void> {
  if ((await editor.doc?.whenConfirmed(SENDING_TIMEOUT_MS)) === false)
    throw new Error("the latest edits have not been saved yet");
}

/** Keeps the document as it is on the page. */
export async function createVersion(editor: Editor, tag: string, publish: boolean): Promise<VersionRecord> {
  await ensureSent(editor);
  return editor.otClient.createVersion(tag, publish);
}

/** Does nothing for a reader. The service replaces the document, and every editor of it shows the result. */
export async function revertVersion(editor: Editor, version: number): Promise<void> {
  if (!editor.isWritable()) return;
  // The present state is kept as a version, too.
  await ensureSent(editor);
  await editor.otClient.revertVersion(version);
  // To take back an older deletion would bring the words a second time.
  editor.undoState.reset();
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
