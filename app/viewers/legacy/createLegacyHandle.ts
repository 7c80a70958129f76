import { FontBackgroundColorArr, FontColorArr } from "../../editorext/palette/paletteColors.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { NoteType } from "../../store/notes/noteKinds.ts";
import { type NoteViewerHandle, placeholderHandle } from "../../viewkit/NoteViewerHandle.ts";
import { pickPictures } from "./legacyPictures.ts";
import type { LegacyView } from "./LegacyView.ts";

const COLORS = [...FontColorArr, ...FontBackgroundColorArr.light, ...FontBackgroundColorArr.dark];

async function scrollToTitle(view: LegacyView, id: string): Promise<void> {
  const frame = view.frame?.iframe;
  const top = id === "title" || !frame ? 0 : frame.offsetTop + (await view.ask("scrollToTitle", id));
  frame?.closest(".note-scroller")?.scrollTo({ top });
}

async function reload(view: LegacyView): Promise<void> {
  view.store.noteList.updateNote(await view.body.docApi.getDoc(view.props.note.docGuid, "remote"));
  await view.load();
}

export function createLegacyHandle(view: LegacyView): NoteViewerHandle {
  return {
    ...placeholderHandle,
    isReadOnly: () => view.isReadOnly,
    setReadOnly: (readOnly) => view.switchMode(readOnly),
    focus: () => view.focus(),
    reload: () => logFailure(reload(view), "Failed to reload the note"),
    scrollToTitle: (id) => logFailure(scrollToTitle(view, id), "scrollToTitle"),
    executeCommand(command, params) {
      if (command === "image") return logFailure(pickPictures(view, view.noteType !== NoteType.Outline), "image");
      const { key, value } = COLORS.find((color) => color.key === params?.colorName) ?? {};
      view.send("executeCommand", { command, params: { ...params, colorName: key, color: value } });
    },
    setMindMapMode(isMindMapMode) {
      view.send("showMindMap", { isShowMindMap: isMindMapMode, title: view.title });
      view.setViewState({ isMindMapMode });
    },
  };
}
