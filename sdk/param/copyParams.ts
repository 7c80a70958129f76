import type { DocEntity } from "../doc/DocEntity.ts";
import type { DocParamEntity } from "./DocParamEntity.ts";

/** Copies parameters into the `params` of their notes, all of a note's at once: others may have given it thousands. */
export function copyParams(params: DocParamEntity[], docs: DocEntity[]): void {
  const entries = new Map(docs.map(({ docGuid }): [string, [string, string][]] => [docGuid, []]));
  for (const { docGuid, name, value } of params) entries.get(docGuid)?.push([name, value]);
  for (const doc of docs) doc.params = { ...doc.params, ...Object.fromEntries(entries.get(doc.docGuid) ?? []) };
}
