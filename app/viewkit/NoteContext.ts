import { createContext, useContext } from "react";
import { type DocEntity, OrvSdkError } from "../../sdk/index.ts";

/** The note that a page shows. A refresh replaces the record, so let effects depend on its guid. */
export const NoteContext = createContext<DocEntity | null>(null);

export function useCurrentNote(): DocEntity {
  const note = useContext(NoteContext);
  OrvSdkError.assert(note, "no note page around this component");
  return note;
}
