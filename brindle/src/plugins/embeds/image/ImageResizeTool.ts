import { getBlockToolsContainer } from "../../../blocks/blockElement.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getEditor } from "../../../editor/registry.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { ReservedMediaSrcType } from "../../../interface/enums.ts";
import { createElement, fixContainerForFullscreen } from "../../../utils/dom.ts";
import { getAspectRatio, getImageContainerMaxWidth, MIN_WIDTH, PICTURE_SPACING_PX } from "./fitImages.ts";
import { getImages, readPicture, readPictures, toImageData, writeSize } from "./Picture.ts";

const CORNERS = ["left-top", "right-top", "left-bottom", "right-bottom"];
const SELECTED_CLASS = "editor-image-selected";

const tools = new WeakMap<Editor, ImageResizeTool>();

/** The frame around an editor's selected picture, with a knob on each corner. The pointer passes through the frame. */
class ImageResizeTool {
  private readonly root: HTMLElement;
  private readonly observer = new ResizeObserver(() => this.fixToolSize());

  constructor(
    private readonly editor: Editor,
    readonly block: HTMLElement,
    readonly image: HTMLImageElement,
  ) {
    this.root = createElement("div", ["image-resize-tool"], getBlockToolsContainer(block, true));
    const frame = createElement("div", ["image-resize-container"], this.root);
    for (const corner of CORNERS) {
      const knob = createElement("div", ["image-circular", `image-circular-${corner}`], frame);
      knob.dataset.moveSide = corner;
      knob.addEventListener("pointerdown", (event) => this.startDrag(event, knob, corner.startsWith("left") ? -1 : 1));
    }
    image.parentElement?.classList.add(SELECTED_CLASS);
    this.fixToolSize();
    // A picture also moves when its neighbours or its block change size.
    for (const element of [block, ...getImages(block)]) this.observer.observe(element);
  }

  fixToolSize(): void {
    const { left, top, width, height } = this.image.getBoundingClientRect();
    const origin = getBlockToolsContainer(this.block, true).getBoundingClientRect();
    this.root.style.cssText = `left:${left - origin.left}px;top:${top - origin.top}px;width:${width}px;height:${height}px`;
  }

  destroy(): void {
    this.observer.disconnect();
    this.image.parentElement?.classList.remove(SELECTED_CLASS);
    this.root.remove();
  }

  private startDrag(press: PointerEvent, knob: HTMLElement, direction: 1 | -1): void {
    if (press.button !== 0) return;
    // Also keeps the mouse events from the editor, which would move the caret.
    press.preventDefault();
    knob.setPointerCapture(press.pointerId);
    const zoom = Number(getComputedStyle(fixContainerForFullscreen(document.body)).zoom) || 1;
    // A centred picture grows on both sides.
    const factor = this.block.matches(".block-align-left, .block-align-right") ? 1 : 2;
    const [startWidth, startSize] = [this.image.width, readPicture(this.image)];
    const others = getImages(this.block).filter((image) => image !== this.image);
    const othersWidth = others.reduce((sum, image) => sum + image.width + PICTURE_SPACING_PX, 0);

    const move = ({ clientX }: PointerEvent) => {
      this.setImageWidth(startWidth + ((clientX - press.clientX) / zoom) * factor * direction, othersWidth);
    };
    const end = () => {
      knob.removeEventListener("pointermove", move);
      if (this.image.width === startWidth) writeSize(this.image, startSize);
      else if (this.editor.isBlockWritable(this.block))
        this.editor.updateEmbedData(this.block, toImageData(readPictures(this.block)), { updateBlock: false });
    };
    knob.addEventListener("pointermove", move);
    knob.addEventListener("lostpointercapture", end, { once: true });
  }

  private setImageWidth(wanted: number, othersWidth: number): void {
    const room = getImageContainerMaxWidth(this.block) - othersWidth - PICTURE_SPACING_PX;
    const width = Math.round(Math.max(MIN_WIDTH, Math.min(wanted, room)));
    writeSize(this.image, { width, height: Math.round(width / getAspectRatio(this.image)) });
  }
}

/** The picture of the block that has the frame. */
export function getSelectedImage(editor: Editor, block: HTMLElement): HTMLImageElement | null {
  const tool = tools.get(editor);
  return tool?.block === block ? tool.image : null;
}

/** Without an image, the block's first. One that is on its way or has failed cannot be selected. */
export function selectImage(block: HTMLElement, image = getImages(block)[0]): void {
  const editor = getEditor(block);
  if (!image || image === tools.get(editor)?.image || !editor.isBlockWritable(block)) return;
  if (image.classList.contains(EDITOR_CLASS.ERROR) || image.dataset.src === ReservedMediaSrcType.Progress) return;
  tools.get(editor)?.destroy();
  tools.set(editor, new ImageResizeTool(editor, block, image));
  editor.setImageSelected(block, image);
}

export function clearAllTools(editor: Editor): void {
  const tool = tools.get(editor);
  if (!tool) return;
  tools.delete(editor);
  tool.destroy();
  editor.setImageSelected(tool.block, null);
}

export function clearTool(editor: Editor, block: HTMLElement): void {
  if (getSelectedImage(editor, block)) clearAllTools(editor);
}

/** After a redraw or a new alignment: the frame follows its picture, or goes with it. */
export function updateImageResizeTool(editor: Editor): void {
  const tool = tools.get(editor);
  if (tool?.image.isConnected && !tool.image.classList.contains(EDITOR_CLASS.ERROR)) tool.fixToolSize();
  else clearAllTools(editor);
}
