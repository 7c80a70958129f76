import { uniqBy } from "es-toolkit";
import { assert } from "../../../../commons/index.ts";
import type { RecognizedLink } from "../../ot/OtClient.ts";
import type { VersionRecord, VersionUser } from "../../ot/service/records.ts";
import type { Editor } from "../Editor.ts";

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
  if (editor.isWritable()) await editor.otClient.revertVersion(version);
}

export function recognizeWebPageLink(editor: Editor, address: string): Promise<RecognizedLink> {
  return editor.isLocal() ? Promise.resolve({ url: address }) : editor.otClient.recognizeLink(address);
}
