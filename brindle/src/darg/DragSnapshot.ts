/*
 * Shows a copy of the dragged blocks beside the pointer. Each block is first reduced to the
 * element that represents it; the clones of these go into a preview, which is sized after the
 * originals and handed to a popover. The popover and the cursor layer serve every drag of the
 * instance, so each showing must be ended by hiding.
 */
import { assert } from "../../../commons/index.ts";
import { dragBlockContent, isEmbedBlock, isTableBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockEmbedClass, getBlockEmbedType } from "../blocks/Embed.ts";
import { getEmbedContainer } from "../blocks/EmbedBlock.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { EMBED_TYPE } from "../interface/enums.ts";
import { Popover } from "../ui/Popover.ts";
import { createElement, fixContainerForFullscreen } from "../utils/dom.ts";

/** The room that the preview's padding takes. */
const PADDING_PX = 12;

function isEmbedOf(block: HTMLElement, embedType: string): boolean {
  return isEmbedBlock(block) && getBlockEmbedType(block) === embedType;
}

function getShownElement(block: HTMLElement): HTMLElement {
  if (isTableBlock(block)) return block.querySelector("table") ?? block;
  if (!isEmbedBlock(block)) return block;
  const showsContent = isEmbedOf(block, EMBED_TYPE.OFFICE) || dragBlockContent(block);
  // The embed's own choice comes first; null or undefined from it leads to the container or the
  // whole block.
  return getBlockEmbedClass(block)?.handleSnapShotBlock?.(block) ?? (showsContent ? getEmbedContainer(block) : block);
}

/** The picture of the dragged blocks that follows the pointer. */
export class DragSnapshot {
  static readonly SNAPSHOT_SCALE = 0.4;
  /** What is taller, in pixels, shows reduced. */
  static readonly SCALE_HEIGHT_THRESHOLD = 60;
  static readonly SNAPSHOT_CONTAINER = "drag-snapshot-container";

  private readonly popover = new Popover();
  /** Covers the window, so that the cursor is the same everywhere. */
  private readonly cursorLayer = createElement("div", ["drag-cursor-layer"]);

  constructor(private readonly editor: Editor) {}

  showDom(x: number, y: number, blocks: HTMLElement[]): void {
    const elements = blocks.map(getShownElement);
    const [first, last] = [elements[0], elements.at(-1)];
    // An empty list of blocks fails here, before anything is put on the page.
    assert(first && last, "nothing to show");
    const preview = createElement("div", [DragSnapshot.SNAPSHOT_CONTAINER]);
    preview.append(...elements.map((element) => element.cloneNode(true)));
    // Only the clones lose their tools; the blocks on the page keep them.
    for (const tools of preview.querySelectorAll(`.${EDITOR_CLASS.BLOCK_TOOLS}`)) tools.remove();

    const only = blocks.length === 1 ? blocks[0] : undefined;
    if (only && isEmbedOf(only, EMBED_TYPE.OFFICE) && only.querySelector("iframe")) {
      preview.classList.add("no-padding");
    } else if (!only || !isEmbedOf(only, EMBED_TYPE.WEBPAGE)) {
      if (only && (isTextTypeBlock(only) || isEmbedOf(only, EMBED_TYPE.HR))) {
        // Outside its place in the note the clone would lose its width, so the original's is set:
        // 600 becomes 612.
        preview.style.width = `${first.offsetWidth + PADDING_PX}px`;
      }
      // Measured on the originals, as the preview is not on the page yet. From 100 to 150 makes 50
      // and keeps full size; from 100 to 170 makes 70 and is reduced.
      const heightPx = last.getBoundingClientRect().bottom - first.getBoundingClientRect().top;
      if (heightPx > DragSnapshot.SCALE_HEIGHT_THRESHOLD) preview.style.zoom = String(DragSnapshot.SNAPSHOT_SCALE);
    }
    this.showSnapshot(x, y, preview);
  }

  /** At once: the copy has the ids of the blocks. */
  hide(): void {
    this.popover.destroy();
    this.cursorLayer.remove();
  }

  private showSnapshot(x: number, y: number, content: HTMLElement): void {
    fixContainerForFullscreen(document.body).append(this.cursorLayer);
    this.popover.create({
      popoverTarget: document.body,
      commandTarget: this.editor.rootContainer(),
      content,
      interactive: true,
      theme: "drag-snapshot",
      placement: "right-start",
      followCursor: true,
      maxWidth: "none",
      // A rectangle without size at the given point, where the popover starts before it follows
      // the pointer.
      getReferenceClientRect: () => new DOMRect(x, y, 0, 0),
    });
  }
}
