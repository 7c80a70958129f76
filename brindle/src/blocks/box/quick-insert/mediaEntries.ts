/** The quick-insert entries that ask for a file. */
import { toErrorMessage } from "../../../../../base/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { EMBED_TYPE } from "../../../interface/enums.ts";
import type { QuickInsertMenuItem } from "../../../interface/QuickInsertMenuItem.ts";
import { i18n } from "../../../locale/i18n.ts";
import { getOfficeMenuText } from "../../../office-files/getOfficeMenuText.ts";
import { uploadResource as pickFiles } from "../../../utils/file.ts";
import { Icons } from "../../../utils/icons.ts";
import { QUICK_INSERT_MENUS_ORDER } from "../../../utils/menuOrders.ts";
import { keepingSelection } from "../../clipboard/keepingSelection.ts";

const AT_CARET = -2;

async function insertPicked(editor: Editor, embedType: string, accept = editor.getAccepts(embedType)): Promise<void> {
  try {
    await keepingSelection(
      editor,
      () => pickFiles(accept),
      ([file]) => file && editor.insertMediaFile(null, file, AT_CARET, embedType, { breakText: true }),
    );
  } catch (error) {
    // The host has been told why a file was refused.
    console.warn(`failed to insert a file: ${toErrorMessage(error)}`);
  }
}

function insertFile(editor: Editor, block: HTMLElement): unknown {
  const { onInsertOfficeMenuClicked } = editor.callbacks;
  if (!onInsertOfficeMenuClicked) return insertPicked(editor, EMBED_TYPE.OFFICE, "*");
  return onInsertOfficeMenuClicked(editor, block, editor.getSelectionDetail().startOffset ?? 0, "QuickInsert");
}

export const MEDIA_ACTIONS: [string, (editor: Editor, block: HTMLElement) => unknown][] = [
  ["image", (editor) => insertPicked(editor, EMBED_TYPE.IMAGE)],
  ["video", (editor) => insertPicked(editor, EMBED_TYPE.VIDEO)],
  ["audio", (editor) => insertPicked(editor, EMBED_TYPE.AUDIO)],
  ["file", insertFile],
];

export function getMediaEntries(editor: Editor): QuickInsertMenuItem[] {
  const texts = i18n.quickInsert;
  const entry = (id: "image" | "video" | "audio" | "file", text: string, data: QuickInsertMenuItem["data"]) => [
    { id, order: QUICK_INSERT_MENUS_ORDER[id], text, subText: `/${id}`, iconUrl: "", data },
  ];
  const { disableVideo, disableAudio } = editor.options;
  return [
    entry("image", texts.image, {
      info: texts.imageInfo,
      shortcut: "tp",
      icon: Icons.imageIcon,
      supportMarkdown: true,
    }),
    disableVideo ? [] : entry("video", texts.video, { shortcut: "sp", icon: Icons.videoIcon }),
    disableAudio ? [] : entry("audio", texts.audio, { shortcut: "yp", icon: Icons.audioIcon }),
    entry("file", getOfficeMenuText(editor), { shortcut: "wj", icon: Icons.officeIcon }),
  ].flat();
}
