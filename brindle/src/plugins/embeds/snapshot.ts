import { delay } from "../../../../base/index.ts";
import { assert, type DocData, type EmbedData } from "../../../../commons/index.ts";
import { getAllBlocks, getParentBlock } from "../../blocks/container/navigation.ts";
import type { EmbedClass } from "../../blocks/EmbedClass.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR } from "../../interface/enums.ts";
import { cloneAsShown } from "../../utils/cloneAsShown.ts";
import { createElement } from "../../utils/dom.ts";
import { Icons } from "../../utils/icons.ts";

// Formulas, diagrams and the colours of code come after the load. The copy follows them until all is quiet.
const CHECK_MS = 200;
const QUIET_CHECKS = 5;
const MOST_CHECKS = 75;

/** By these the editor finds its own elements. */
const RENAMED_CLASSES = [EDITOR_CLASS.BLOCK, EDITOR_CLASS.BLOCK_CONTENT, EDITOR_CLASS.CONTAINER, EDITOR_CLASS.EMBED];
const DROPPED_ATTRIBUTES = [BLOCK_ATTR.NODE_TYPE, BLOCK_ATTR.BLOCK_TYPE, BLOCK_ATTR.EMBED_TYPE, "contenteditable"];

/** Looks like the block, but never counts as one. */
function createStaticCopy(block: HTMLElement): HTMLElement {
  const copy = cloneAsShown(block);
  for (const tool of copy.querySelectorAll(`.${EDITOR_CLASS.BLOCK_TOOLS}, .editor-code-config`)) tool.remove();
  for (const element of [copy, ...copy.querySelectorAll("*")]) {
    if (!(element instanceof HTMLElement)) continue;
    const { classList } = element;
    if (classList.contains(EDITOR_CLASS.BLOCK)) {
      classList.remove("table-block", "title-block");
      classList.add("table-block-snapshot");
    }
    classList.remove(EDITOR_CLASS.EMBED_CONTAINER, "sub-container");
    for (const name of RENAMED_CLASSES) classList.replace(name, `${name}-snapshot`);
    for (const name of DROPPED_ATTRIBUTES) element.removeAttribute(name);
    if (element.id) element.id = `snapshot-${element.id}`;
  }
  return copy;
}

async function followChild(editor: Editor, child: Editor, content: HTMLElement): Promise<void> {
  const root = child.rootContainer();
  let hasChanged = true;
  const observer = new MutationObserver(() => (hasChanged = true));
  observer.observe(root, { subtree: true, childList: true, attributes: true });
  for (let check = 0, quiet = 0; check < MOST_CHECKS && quiet < QUIET_CHECKS && editor.isValid(); check++) {
    if (hasChanged) content.replaceChildren(...getAllBlocks(root).map(createStaticCopy));
    quiet = hasChanged || root.querySelector(`.${EDITOR_CLASS.EMBED}.loading`) ? 0 : quiet + 1;
    hasChanged = false;
    await delay(CHECK_MS);
  }
  observer.disconnect();
}

/** An editor draws the document out of sight, and outside the note, whose blocks may have the same ids. */
async function drawContent(editor: Editor, doc: DocData, content: HTMLElement): Promise<void> {
  const host = createElement("div", ["editor-snapshot-workshop"], document.body);
  host.inert = true;
  let child: Editor | undefined;
  try {
    await new Promise((onLoad, reject) => {
      child = editor.createChildLocalEditor(host, doc, {
        serverUrl: "",
        readonly: true,
        disableLazyLoading: true,
        cdn: editor.options.cdn,
        callbacks: {
          onLoad,
          onError: (_child, error) => reject(error),
          onBuildResourceUrl: (_child, name, fileName) => editor.buildResourceUrl(name, fileName),
        },
      });
    });
    if (child) await followChild(editor, child, content);
  } catch (error) {
    console.warn("failed to draw a snapshot", error);
  } finally {
    child?.destroy();
    host.remove();
  }
}

function parseDoc(json: string): DocData | null {
  try {
    const doc = JSON.parse(json) as DocData | null;
    return Array.isArray(doc?.blocks) ? doc : null;
  } catch {
    // The text stays in the block's data as it is.
    return null;
  }
}

function createCaption(editor: Editor, doc: DocData | null): HTMLElement {
  const caption = createElement("div", ["editor-snapshot-info"]);
  const icon = Object.assign(createElement("span", ["editor-snapshot-icon"], caption), {
    innerHTML: Icons.referenceIcon,
  });
  const title = createElement("span", ["editor-snapshot-title"], caption);
  if (typeof doc?.meta?.title === "string") title.textContent = doc.meta.title;
  for (const part of [icon, title]) {
    part.addEventListener("mousedown", (event) => event.stopPropagation());
    part.addEventListener("click", (event) => {
      event.preventDefault();
      const block = getParentBlock(part);
      if (block && doc) editor.callbacks.onDocSnapshotClicked?.(editor, block, doc, event);
    });
  }
  return caption;
}

function show(editor: Editor, element: HTMLElement, { doc: json }: EmbedData): void {
  assert(typeof json === "string", "the snapshot has no document");
  if (element.dataset.doc === json) return;
  element.dataset.doc = json;
  const doc = parseDoc(json);
  const content = createElement("div", ["editor-snapshot-content"]);
  element.replaceChildren(content, createCaption(editor, doc));
  if (doc) editor.later(() => drawContent(editor, doc, content));
}

/** Blocks of another note as they once were, with that note's title. */
export const snapshot: EmbedClass = {
  createElement(editor, _container, data) {
    const element = document.createElement("div");
    show(editor, element, data);
    return element;
  },
  updateData: show,
  saveData: (_editor, element) => ({ doc: element.dataset.doc }),
};
