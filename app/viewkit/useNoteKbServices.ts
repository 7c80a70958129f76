import { useMemo } from "react";
import type { KbServices } from "../../sdk/index.ts";
import { useAppStore } from "../store/useAppStore.ts";
import { useCurrentNote } from "./NoteContext.ts";
import { getNoteKbServices } from "./noteKb.ts";

/** The services of the knowledge base that the page's note is in. They keep their identity. */
export function useNoteKbServices(): KbServices {
  const store = useAppStore();
  const { kbGuid } = useCurrentNote();
  return useMemo(() => getNoteKbServices(store, { kbGuid }), [store, kbGuid]);
}
