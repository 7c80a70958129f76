import type { CommandItem, Editor } from "../../../brindle/index.ts";
import { setNoteCoverImage } from "../../store/notes/setNoteCoverImage.ts";
import { formatText } from "../../store/i18n/intl.ts";
import { logFailure } from "../../store/logFailure.ts";
import { getAppStore } from "../../store/useAppStore.ts";

/** What the application adds to the context menu of a note's picture. */
export function getImageMenuItems(editor: Editor, place: string, target: HTMLElement | null): CommandItem[] {
  if (place !== "menu" || editor.isChildEditor() || !(target instanceof HTMLImageElement)) return [];
  const { appId, docId } = editor.auth;
  const setCover = () =>
    logFailure(setNoteCoverImage(getAppStore().requireUser(), appId, docId, target.src), "setNoteCoverImage");
  return [{ id: "", text: formatText("note.menu.setCoverImage"), onClick: setCover }];
}
