import { getBlockContent } from "../../../blocks/blockElement.ts";
import { isBlockRemoved } from "../../../blocks/blockKinds.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { ReservedMediaSrcType } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { listenToKeys } from "../../../ui/dialog/dialogKeys.ts";
import { PopoverDialog } from "../../../ui/dialog/PopoverDialog.ts";
import { createButton, createElement } from "../../../utils/dom.ts";
import { uploadResource as pickFiles } from "../../../utils/file.ts";
import { replaceBlockByUpload } from "../media/handleRetryUploadResource.ts";

const FOCUS_DELAY_MS = 50;

const named = (part: string) => `editor-add-image-dialog-${part}`;

function fillRemotePane(pane: HTMLElement, insert: (address: string) => void): HTMLElement {
  const field = createElement("input", [named("url-edit"), EDITOR_CLASS.POPOVER_INPUT], pane);
  Object.assign(field, { type: "text", placeholder: "https://", ariaLabel: t("image.remoteImage") });
  const button = createButton(t("image.insertImage"), [named("remote-ok-button"), "editor-standard-button"], pane);
  button.disabled = true;
  field.addEventListener("input", () => (button.disabled = !/^https?:\/\//.test(field.value)));
  listenToKeys(field, (event) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    button.click();
  });
  button.addEventListener("click", () => insert(field.value.trim().replaceAll("|", "%7C")));
  return field;
}

/** Asks for a file or an address to fill an empty picture block with. */
export function showAddImageDialog(editor: Editor, block: HTMLElement): void {
  const anchor = getBlockContent(block);
  const content = createElement("div", [named("root")]);
  content.style.width = `${anchor.offsetWidth}px`;
  const tabRow = createElement("div", [named("tab-container")], content);
  const paneArea = createElement("div", [named("pane-container")], content);
  const addTab = (side: "local" | "remote") => ({
    tab: createButton(t(`image.${side}Image`), ["editor-link-button", named(`${side}-tab-button`)], tabRow),
    pane: createElement("div", [named(`${side}-pane`)], paneArea),
  });
  const [local, remote] = [addTab("local"), addTab("remote")];
  const show = (shown: typeof local) => {
    for (const { tab, pane } of [local, remote]) {
      tab.classList.toggle(EDITOR_CLASS.ACTIVE, tab === shown.tab);
      tab.ariaPressed = String(tab === shown.tab);
      pane.style.display = tab === shown.tab ? "flex" : "none";
    }
  };

  const dialog = new PopoverDialog(editor, {
    content,
    label: t("image.addImage"),
    popoverOptions: { commandTarget: block, popoverTarget: anchor, maxWidth: "none" },
    onShown: () => editor.later(() => content.contains(document.activeElement) || local.tab.focus(), FOCUS_DELAY_MS),
    onHidden: () => dialog.destroy(),
  });
  const finish = (change: () => void) => {
    dialog.hide(true);
    if (!isBlockRemoved(block) && editor.isBlockWritable(block)) change();
  };
  const chooseFile = async () => {
    const [file] = await pickFiles(editor.getAccepts("image"));
    if (file) finish(() => replaceBlockByUpload(editor, block, file));
  };

  const classes = [named("select-file-button"), "editor-standard-button"];
  createButton(t("image.selectImage"), classes, local.pane).addEventListener("click", () => void chooseFile());
  const field = fillRemotePane(remote.pane, (src) => finish(() => editor.updateEmbedData(block, { src })));
  local.tab.addEventListener("click", () => show(local));
  remote.tab.addEventListener("click", () => {
    show(remote);
    field.focus();
  });
  show(local);
  dialog.show();
}

export function insertEmptyImage(editor: Editor, container: HTMLElement, index: number): void {
  const block = editor.insertImage(container, ReservedMediaSrcType.Empty, index);
  editor.later(() => block && !isBlockRemoved(block) && showAddImageDialog(editor, block));
}
