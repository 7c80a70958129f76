import { type DocData, genId, type MediaEmbedData } from "../../../../../commons/index.ts";
import { asSize } from "../../../blocks/box/storedFields.ts";
import type { EmbedOptions } from "../../../blocks/EmbedClass.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getCurrentCommandBlock, getEditor } from "../../../editor/registry.ts";
import { BLOCK_TYPE, BOX_TYPE, EMBED_TYPE, FilePreviewType, ReservedMediaSrcType } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { toFileData } from "../../../office-files/FileData.ts";
import { getOfficeMenuText } from "../../../office-files/getOfficeMenuText.ts";
import type { BlockData } from "../../../text/BlockData.ts";
import { Icons } from "../../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../../utils/menuOrders.ts";
import { MediaEmbed } from "../media/MediaEmbed.ts";
import { createFileCard } from "./createFileCard.ts";
import { getOfficeToolbarItems } from "./getOfficeToolbarItems.ts";
import { createPreviewFrame, endPreview, showPreview } from "./inlinePreview.ts";

/** An attached file, as a card or as a preview of its content. */
export class OfficeEmbed extends MediaEmbed {
  readonly getToolbarOptions = getOfficeToolbarItems;

  constructor() {
    super(EMBED_TYPE.OFFICE, "div", Icons.officeIcon, BLOCK_MENU_ORDER.office);
  }

  override getMenuText(editor: Editor): string {
    return getOfficeMenuText(editor);
  }

  override getAbstract(block: HTMLElement): string {
    return `[${t(getEditor(block).options.acceptAllOfficeFiles ? "blocks.file" : "blocks.office")}]`;
  }

  override getEmbedOptions(editor: Editor): EmbedOptions {
    const { onInsertOfficeMenuClicked } = editor.callbacks;
    if (!onInsertOfficeMenuClicked) return super.getEmbedOptions(editor);
    const icon = editor.options.officeMenuIcon ?? this.icon;
    const onClick = () => onInsertOfficeMenuClicked(editor, getCurrentCommandBlock(), 0, "BlockMenu");
    return { menuItems: [{ id: "", text: this.getMenuText(editor), icon, order: this.menuItemOrder, onClick }] };
  }

  override deleteElement(block: HTMLElement): void {
    super.deleteElement(block);
    endPreview(this.getMediaElement(block));
  }

  /** In an export the file becomes a link, when the host has an address for it. */
  async toStandardDoc(editor: Editor, _appId: string, _docId: string, data: BlockData): Promise<DocData | undefined> {
    const fields = data.embedData as MediaEmbedData;
    const box = { box: true, id: genId(), type: BOX_TYPE.FILE, created: Date.now(), ...fields };
    const link = await editor.callbacks.onGetFileDownloadUrl?.(editor, box);
    if (!link) return undefined;
    const text = [{ insert: toFileData(fields).fileName, attributes: { link } }];
    return { meta: {}, comments: {}, blocks: [{ id: data.id, type: BLOCK_TYPE.TEXT, text }] };
  }

  protected override updateMedia(editor: Editor, container: HTMLElement, element: HTMLElement, data: MediaEmbedData) {
    const isPreview = this.getMediaPreviewType(editor, data) === FilePreviewType.PREVIEW;
    const previewType = isPreview ? FilePreviewType.PREVIEW : FilePreviewType.CARD;
    const isChanged = element.dataset.src !== data.src || element.dataset.previewType !== previewType;
    this.writeFileFields(element, data);
    // A card keeps the height too, for the next time that it becomes a preview.
    const height = asSize(data.height);
    Object.assign(element.dataset, { previewType, height: height ?? "" });
    element.style.height = isPreview && height ? `${height}px` : "";
    if (!isChanged) return;

    endPreview(element);
    container.classList.toggle("embed-container-card", !isPreview);
    // Others see which file is on its way.
    const src = data.src === ReservedMediaSrcType.Loading ? ReservedMediaSrcType.Progress : data.src;
    this.drawSource(editor, container, element, { ...data, src });
  }

  protected override updateEmbedInner(
    editor: Editor,
    _container: HTMLElement,
    element: HTMLElement,
    data: MediaEmbedData,
  ) {
    if (element.dataset.previewType === FilePreviewType.CARD) element.append(createFileCard(editor, data));
    else createPreviewFrame(editor, element, data.fileName ?? "");
  }

  protected updateMediaSrc(
    editor: Editor,
    _container: HTMLElement,
    element: HTMLElement,
    _src: string,
    data: MediaEmbedData,
  ): void {
    if (element.dataset.previewType === FilePreviewType.CARD) element.append(createFileCard(editor, data));
    else void showPreview(editor, element, toFileData(data));
  }
}
