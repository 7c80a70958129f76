import { clamp } from "es-toolkit";
import type { EmbedData, MediaEmbedData } from "../../../../../commons/index.ts";
import { getBlockContent } from "../../../blocks/blockElement.ts";
import { asText } from "../../../blocks/box/storedFields.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import type { EmbedOptions } from "../../../blocks/EmbedClass.ts";
import { openAddress } from "../../../blocks/link/linkAddress.ts";
import { handleBlockDataChanged } from "../../../blocks/updateBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getCurrentCommandBlock, getEditor } from "../../../editor/registry.ts";
import type { CommandItem } from "../../../interface/CommandItem.ts";
import { EMBED_TYPE } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { createElement, removeClassByReg } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../../utils/menuOrders.ts";
import { MediaEmbed } from "../media/MediaEmbed.ts";
import { ResizeTool } from "../ResizeTool.ts";
import { handleShowInsertWebPageDialog } from "./webPageDialog.ts";

const CUSTOM_CLASS_PREFIX = "editor-webpage-custom-";
/** The page keeps its own origin, but cannot take the window elsewhere, download, or put up dialogs. */
const SANDBOX = "allow-scripts allow-same-origin allow-forms allow-popups allow-presentation";

/** The address comes from anybody. A page of our own origin would have all rights of this one. */
function isFrameable(address: string): boolean {
  if (!/^(https?:)?\/\//i.test(address) || !URL.canParse(address, location.href)) return false;
  return new URL(address, location.href).host !== location.host;
}

function appendFrame(element: HTMLElement, address: string): void {
  const frame = createElement("iframe", ["editor-preview-iframe"]);
  const cover = createElement("div", ["editor-preview-iframe-loading"]);
  createElement("div", null, cover).innerHTML = Icons.loadingIcon;
  frame.setAttribute("sandbox", SANDBOX);
  Object.assign(frame, { title: t("blocks.webpage"), allow: "fullscreen", src: address.replace(/^http:/i, "") });
  frame.addEventListener("load", () => {
    getParentBlock(frame)?.classList.add("editor-webpage-loaded");
    cover.remove();
  });
  element.append(frame, cover);
}

/** Another site's page in a frame that can be resized. */
export class WebPage extends MediaEmbed {
  static readonly MIN_SIZE = 30;

  protected override readonly widthInTablePx = 420;
  private readonly resizeTool = new ResizeTool();

  constructor() {
    super(EMBED_TYPE.WEBPAGE, "div", Icons.webIcon, BLOCK_MENU_ORDER.webpage);
  }

  override saveData(editor: Editor, element: HTMLElement): MediaEmbedData {
    const { customType } = element.dataset;
    return { ...super.saveData(editor, element), ...(customType && { customType }) };
  }

  override updateData(editor: Editor, element: HTMLElement, data: EmbedData): void {
    super.updateData(editor, element, data);
    const { resizeBlock } = this.resizeTool;
    if (resizeBlock?.contains(element)) this.resizeTool.updateResizeTool(resizeBlock, element);
  }

  override notify(block: HTMLElement, element: HTMLElement, command: string): void {
    if (command !== "refresh" || !element.querySelector("iframe")) return;
    element.replaceChildren();
    appendFrame(element, this.getSrc(block));
  }

  override getEmbedOptions(editor: Editor): EmbedOptions {
    const sites = editor.options.allowedWebPages.map((site) => ({
      id: "",
      text: site.name,
      icon: site.icon || Icons.webIcon,
      order: BLOCK_MENU_ORDER.webpageCategory,
      onClick: () => handleShowInsertWebPageDialog(getCurrentCommandBlock(), site),
    }));
    const header = { id: "", text: t("command.webpage"), order: BLOCK_MENU_ORDER.secondLevelHeader, groupHeader: true };
    return { menuItems: [header, ...sites] };
  }

  /** The browser shows a grey field for a site that refuses frames, or can't be reached. */
  getToolbarOptions(block: HTMLElement): CommandItem[] | null {
    const src = this.getSrc(block);
    if (!isFrameable(src)) return null;
    const open = () => openAddress(new URL(src, location.href).href);
    return [{ id: "open", text: t("office.open"), icon: Icons.openOfficeIcon, onClick: open }];
  }

  override getAbstract(): string {
    return `[${t("blocks.webpage")}]`;
  }

  /** A drag is one change of the note, made on its release. */
  handleEmbedMouseEnter(block: HTMLElement, element: HTMLElement): void {
    const editor = getEditor(block);
    if (!editor.isBlockWritable(block)) return;
    const content = getBlockContent(block);
    const { paddingLeft, paddingRight } = getComputedStyle(content);
    const widest = content.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    this.resizeTool.show(block, element, ({ width, height }, phase) => {
      if (!block.isConnected || !editor.isBlockWritable(block)) return;
      const data = this.saveData(editor, element);
      if (width !== undefined) data.width = Math.round(clamp(width, WebPage.MIN_SIZE, widest));
      if (height !== undefined) data.height = Math.round(Math.max(height, WebPage.MIN_SIZE));
      super.updateData(editor, element, data);
      if (phase === "end") handleBlockDataChanged(block);
    });
  }

  handleEmbedMouseLeave(block: HTMLElement): void {
    this.resizeTool.hide(block);
  }

  protected override updateMedia(editor: Editor, container: HTMLElement, element: HTMLElement, data: MediaEmbedData) {
    const customType = asText(data.customType);
    element.dataset.customType = customType;
    removeClassByReg(element, new RegExp(`^${CUSTOM_CLASS_PREFIX}`));
    if (/^\S+$/.test(customType)) element.classList.add(CUSTOM_CLASS_PREFIX + customType);
    super.updateMedia(editor, container, element, data);
  }

  protected updateMediaSrc(editor: Editor, _container: HTMLElement, element: HTMLElement, src: string): void {
    const frameable = isFrameable(src);
    const isLink = element.classList.toggle("editor-webpage-link", !frameable || editor.options.isMobile);
    if (!isLink) return appendFrame(element, src);
    const link = createElement("a", ["editor-webpage-mobile-link"], element, src);
    if (frameable) link.href = new URL(src, location.href).href;
  }
}
