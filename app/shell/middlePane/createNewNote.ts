import { text2doc } from "../../../commons/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { dateToTitle, dateWithTimeToTitle } from "../../store/dates.ts";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";
import { formatText } from "../../texts/intl.ts";
import { curLangForTemplate } from "../../texts/language.ts";
import { createNote } from "../../store/notes/createNote.ts";
import { NoteTitleType } from "../../store/settings/displaySettings.ts";
import { clearFocusedItem } from "../../uikit/list/clearFocusedItem.ts";
import { toast } from "../../uikit/notices/toast.ts";

export type NewNoteKind = "collaboration" | "outline";

function dateTitle(titleType: number): string | undefined {
  if (titleType === NoteTitleType.Date) return dateToTitle(Date.now(), curLangForTemplate());
  return titleType === NoteTitleType.DateWithTime ? dateWithTimeToTitle(Date.now(), curLangForTemplate()) : undefined;
}

/** What "New Note" does: a note in the selected place, titled as the user's settings say, and opened. */
export async function createNewNote(store: AppStore, kind: NewNoteKind): Promise<void> {
  if (!store.requireKb().kb.canCreate) {
    void toast.error(formatText("error.noPermission"));
    return;
  }
  const title = dateTitle(store.display.noteTitleType);
  if (kind === "outline") await createNote(store, kind, formatText("newNote.outlineTitle"));
  else if (title) await createNote(store, kind, title, undefined, text2doc("", title));
  // The page of a protected note has a field for its title, in which one begins when it is empty.
  else await createNote(store, kind, store.requireKb().kb.isEncrypt ? "" : formatText("common.untitled"));
  toggleActivePane(PaneType.NODE_VIEWER);
  clearFocusedItem();
}
