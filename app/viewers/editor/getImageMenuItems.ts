import type { CommandItem, Editor } from "../../../brindle/index.ts";
import { setNoteCoverImage } from "../../store/notes/setNoteCoverImage.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getAppStore } from "../../store/useAppStore.ts";

/** What the application adds to the context menu of a note's picture. */
export function getImageMenuItems(
  editor: Editor,
  block: HTMLElement,
  place: string,
  target: HTMLElement | null,
): CommandItem[] {
  if (place !== "menu" || editor.isChildEditor() || !(target instanceof HTMLImageElement)) return [];
  const { appId, docId } = editor.auth;
  const setCover = () =>
    logFailure(setNoteCoverImage(getAppStore().requireUser(), appId, docId, target.src), "setNoteCoverImage");
  const items: CommandItem[] = [{ id: "", text: formatText("note.menu.setCoverImage"), onClick: setCover }];
  // Only the desktop has the window for it, and a diagram's picture is drawn from its source. The preview of an upload
  // is about to be replaced, so its edit would have nowhere to go.
  if (
    window.orvApp.isDesktopApp &&
    editor.isBlockWritable(block) &&
    target.matches(".editor-images-container .editor-image") &&
    !window.Brindle.isReservedMediaSrc(target.dataset.src)
  ) {
    const edit = async () => (await import("./editImage.ts")).editImage(editor, block, target);
    items.push({ id: "", text: formatText("image.edit"), onClick: () => logFailure(edit(), "editImage") });
  }
  return items;
}
