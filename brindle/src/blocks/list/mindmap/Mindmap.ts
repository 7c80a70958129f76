import { type Disposer, Owner } from "../../../../../base/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { findEditor } from "../../../editor/registry.ts";
import { getBlockContent, getBlockToolsContainer } from "../../blockElement.ts";
import { updateBlockToolsFixedButton } from "../../container/fixedButtons.ts";
import { getParentContainer } from "../../container/navigation.ts";
import { getKeptField } from "../../keptFields.ts";
import { modifyList } from "../pageLists.ts";
import { addMindmapToolbar } from "./mindmapButtons.ts";
import { markMindmapItem } from "./mindmapMarks.ts";
import { MindmapRenderer } from "./MindmapRenderer.ts";
import { block2MindmapNode, getRun, isMappable } from "./mindmapTree.ts";

const REDRAW_DELAY_MS = 100;

/** By first item. */
const shownMaps = new WeakMap<HTMLElement, Mindmap>();

/**
 * A run of list items shown as a drawing in the place of its first item. It watches the page instead of being told of
 * edits: items come and go in many ways, and none of them may leave one hidden.
 */
class Mindmap extends Owner {
  private readonly renderer: MindmapRenderer;
  private readonly observer = new MutationObserver(() => this.scheduleRedraw());
  private items: HTMLElement[] = [];
  private cancelRedraw: Disposer | null = null;

  constructor(
    private readonly editor: Editor,
    private readonly first: HTMLElement,
  ) {
    super();
    const tools = getBlockToolsContainer(first, true);
    this.renderer = new MindmapRenderer(tools);
    shownMaps.set(first, this);
    this.own(() => shownMaps.delete(first));
    this.own(() => this.renderer.dispose());
    this.own(addMindmapToolbar(tools, { fit: () => this.renderer.fit(), close: () => this.close() }));
    this.own(() => this.cancelRedraw?.());
    this.own(() => this.showItems([]));
    editor.own(() => this.dispose());
  }

  redraw(): void {
    const { editor, first } = this;
    if (findEditor(first) !== editor || !isMappable(first)) {
      this.dispose();
      // A first item that was built anew has a map of its own by now, whose items this one has just uncovered.
      const rebuilt = editor.getBlockById(first.id);
      return rebuilt ? shownMaps.get(rebuilt)?.redraw() : undefined;
    }
    const run = getRun(first);
    if (run[0] !== first) {
      this.dispose();
      return toMindmap(first);
    }
    this.showItems(run);
    this.renderer.setData(block2MindmapNode(run));
    const { startBlock } = editor.getSelectionDetail();
    if (startBlock && startBlock !== first && run.includes(startBlock)) editor.selectBlock(first, 0);
  }

  /** The choice may be stored on any item: the run can have grown at its front since. */
  private close(): void {
    const { editor } = this;
    const chosen = this.items.filter((item) => item.isConnected && getKeptField(item, "viewAsMindmap"));
    this.dispose();
    editor.inUndoGroup(() => chosen.forEach((item) => storeChoice(editor, item, false)));
  }

  /** Not put off by further edits, or a map would stand still for as long as somebody types in it. */
  private scheduleRedraw(): void {
    this.cancelRedraw ??= this.editor.later(() => {
      this.cancelRedraw = null;
      this.redraw();
    }, REDRAW_DELAY_MS);
  }

  private showItems(run: HTMLElement[]): void {
    const staying = new Set(run);
    for (const item of this.items) if (!staying.has(item)) markMindmapItem(item, this.first, false);
    this.items = run;
    this.observer.disconnect();
    if (run.length > 0) this.observer.observe(getParentContainer(this.first), { childList: true });
    for (const item of run) {
      markMindmapItem(item, this.first, true);
      const changes = { subtree: true, childList: true, characterData: true, attributeFilter: ["class"] };
      this.observer.observe(getBlockContent(item), changes);
    }
  }
}

function storeChoice(editor: Editor, item: HTMLElement, viewAsMindmap: boolean): void {
  if (editor.isBlockWritable(item)) modifyList(item, { viewAsMindmap }, { noFixStart: true });
}

/**
 * Shows or redraws the map of the item's run. With `saveData` it opens again when the note is next loaded.
 * @param _options For the renderer. Ours takes none.
 */
export function toMindmap(item: HTMLElement, _options?: object, { saveData = false, selectBlock = false } = {}): void {
  const editor = findEditor(item);
  if (!editor || editor.isHistory() || !isMappable(item)) return;
  const [first] = getRun(item);
  if (saveData) storeChoice(editor, first, true);
  editor.blockCommentButton?.hide();
  (shownMaps.get(first) ?? new Mindmap(editor, first)).redraw();
  updateBlockToolsFixedButton(editor, first);
  updateBlockToolsFixedButton(editor, item);
  if (!selectBlock) return;
  editor.selectBlock(first, 0);
  // It is much higher than its list.
  first.scrollIntoView({ block: "nearest" });
}

export function closeMindmap(item: HTMLElement): void {
  shownMaps.get(getRun(item)[0])?.dispose();
}
