import type { Ref } from "react";
import type { DocEntity } from "../../sdk/index.ts";
import type { TabExtraData } from "../store/tabs/tabList.ts";
import type { NoteViewerHandle } from "./NoteViewerHandle.ts";

/** What the view of every kind of note takes. A view shows one note for life: key it by the guid. */
export interface NoteViewProps {
  note: DocEntity;
  className?: string;
  /** Unless it is "none", the view leaves no room on its right for the tools. */
  noteExtraType: TabExtraData["type"];
  /** The view is the second note beside a tab's own: it only reads, and answers no note commands. */
  isExtra?: boolean;
  /** Gets the plain text without the title. */
  updateWordCounter?: (text: string) => void;
  onLoadingChanged?: (loading: boolean) => void;
  onLoadError?: (error: Error) => void;
  noteViewerRef?: Ref<NoteViewerHandle>;
}
