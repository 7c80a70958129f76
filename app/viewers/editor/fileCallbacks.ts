// How an editor's attached files reach the desktop: saved, opened, previewed, or edited in another program.
import { getFileExt, Logger } from "../../../base/index.ts";
import type { Editor, EditorCallbacks } from "../../../brindle/index.ts";
import { editFileOutside, previewFile } from "../../editorext/files/fileRequests.ts";
import { openPreview } from "../../editorext/files/openPreview.ts";
import { getPreviewUrl, isShownOutside } from "../../editorext/files/previewAddresses.ts";
import { downloadObjectToArrayBuffer } from "../../uikit/imageViewer/download.ts";
import { formatText } from "../../texts/intl.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { openWritable } from "./findWritable.ts";

type Fields = Record<string, unknown>;

/** Stored fields come from anybody. */
function readFields({ src, fileName, fileSize }: Fields) {
  return {
    src: typeof src === "string" ? src : "",
    fileName: typeof fileName === "string" ? fileName : "",
    fileSize: Number(fileSize) || 0,
  };
}

async function downloadOfficeFile(editor: Editor, fields: Fields) {
  const { src, fileName } = readFields(fields);
  const file = await downloadObjectToArrayBuffer(editor.buildResourceUrl(src));
  if (!file) throw new Error(formatText("error.failedToDownloadFile", { message: fileName }));
  return { bytes: new Uint8Array(file.buffer), ext: getFileExt(fileName) || file.ext, fileName };
}

/** A failure shows a toast. */
function handOver(editor: Editor, fields: Fields, action: "saveFile" | "openFile"): void {
  const download = async () => {
    const { bytes, ext, fileName } = await downloadOfficeFile(editor, fields);
    await window.orvApp.utils.shell[action](bytes, ext, fileName);
  };
  toastOnError(download());
}

/** An address that loads outside this page. The online viewer tells the kind of a document by its ending. */
async function getPublicUrl(editor: Editor, src: string, fileName: string): Promise<string> {
  await editor.waitForResourceToken();
  const name = getFileExt(src) ? src : `${src}.${getFileExt(fileName)}`;
  return editor.buildResourceUrl(name, null, { withToken: true });
}

/** What is shown here is fetched by the page, which needs no token and no network. */
async function getResourceUrl(editor: Editor, src: string, fileName: string): Promise<string> {
  return isShownOutside(fileName) ? getPublicUrl(editor, src, fileName) : editor.buildResourceUrl(src);
}

async function getOfficePreviewInfo(editor: Editor, src: string, fields: Fields) {
  const { fileName } = readFields(fields);
  return openPreview(await getResourceUrl(editor, src, fileName), fileName, "embed", editor.isValid);
}

async function tryPreview(editor: Editor, fields: Fields, event: Event): Promise<boolean> {
  const { src, fileName, fileSize } = readFields(fields);
  const store = getAppStore();
  try {
    if (!editor.isPreviewEnabled(fileName) || !(await store.requireSettings().getBool("previewFiles", true)))
      return false;
    const isForTab = event instanceof MouseEvent && (event.ctrlKey || event.metaKey);
    const url = isForTab && getPreviewUrl(await getPublicUrl(editor, src, fileName), fileName, "embed");
    if (url) {
      await store.tabs.openLink({ key: src, url, title: fileName }, { openInNewTab: true });
    } else {
      previewFile(await getResourceUrl(editor, src, fileName), fileName, fileSize);
    }
    return true;
  } catch (err) {
    Logger.error("failed to preview file", { err });
    return false;
  }
}

function editOutside(editor: Editor, element: HTMLElement, fields: Fields): void {
  const kind = window.Brindle.blockUtils.isBlock(element) ? "block" : "box";
  const { id } = element;
  const { src, fileName } = readFields(fields);
  const { appId: kbGuid, docId: docGuid } = editor.auth;
  const takeBack = async (file: File) => {
    const shown = await openWritable({ kbGuid, docGuid }, id);
    const taken = await shown?.updateOffice(kind, id, file, src);
    if (!taken) throw new Error(formatText("watchFile.targetGone"));
    if (taken.id !== id) void toast.warn(formatText("AttachmentModal.keptBoth", { name: fileName }));
  };
  toastOnError(editFileOutside(id, () => downloadOfficeFile(editor, fields), takeBack));
}

export function createFileCallbacks(): EditorCallbacks {
  return {
    onSaveOffice: (editor, _block, fields) => handOver(editor, fields, "saveFile"),
    onEditOffice: window.orvApp.isDesktopApp ? editOutside : undefined,
    async onOpenOffice(editor, _element, fields, event) {
      if (!(await tryPreview(editor, fields, event))) handOver(editor, fields, "openFile");
      return true;
    },
    onGetPreviewInfo: getOfficePreviewInfo,
  };
}
