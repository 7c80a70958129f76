import { DocEntity } from "../../sdk/index.ts";

/** A record whose guid and, unless given, title are `name`. */
export function sampleNote(name: string, { top = false, ...fields }: Partial<DocEntity> = {}): DocEntity {
  const note = DocEntity.fromParam("ann", { kbGuid: "kb", docGuid: name, category: "/My Notes/", title: name });
  if (top) note.switchTop();
  return Object.assign(note, fields);
}

export function guidsOf(notes: readonly { docGuid: string }[]): string {
  return notes.map((note) => note.docGuid).join(" ");
}
