// Two ways to paste one block of a collaborative note so that it stays tied to its source.
import { Logger } from "../../../base/index.ts";
import type { CommandItem, Editor } from "../../../brindle/index.ts";
import { docData2Text, type DocBlock, type DocData, parseForeignDoc } from "../../../commons/index.ts";
import type { DocApi, DocEntity } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import { readDocFromClipboard } from "../../viewkit/clipboard.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";

/** The editor's insertion index for "at the caret". */
const AT_CARET = -2;

interface CopiedBlock {
  doc: DocData;
  block: DocBlock;
  source: DocEntity;
}

async function readCopiedDoc(): Promise<DocData | null> {
  if (window.orvApp.isDesktopApp) {
    const json = await window.orvApp.utils.clipboard.readDoc();
    return json ? parseForeignDoc(json) : null;
  }
  // A browser would ask for the permission at a mere right click.
  const { state } = await navigator.permissions.query({ name: "clipboard-read" as PermissionName });
  return state === "granted" ? readDocFromClipboard() : null;
}

async function readCopiedBlock(editor: Editor, docApi: DocApi): Promise<CopiedBlock | undefined> {
  const doc = await readCopiedDoc();
  const { appId, docId } = doc?.meta ?? {};
  const [block, second] = doc?.blocks ?? [];
  if (!doc || !block || second || appId !== editor.auth.appId || typeof docId !== "string") return undefined;
  const source = await docApi.getDoc(docId, "default");
  return source.isCollaboration ? { doc, block, source } : undefined;
}

/** The menu is built at once and the clipboard answers later, so the entry brings an element that it can switch on. */
function createItem(
  id: string,
  label: string,
  copied: Promise<CopiedBlock | undefined>,
  paste: (copied: CopiedBlock) => void,
) {
  const element = document.createElement("div");
  element.className = "menu-item clickable-item editor-command-item disabled";
  element.role = "menuitem";
  element.textContent = label;
  const item: CommandItem = { id, text: label, element, disabled: true };
  void copied.then((found) => {
    if (!found) return;
    item.disabled = false;
    element.classList.remove("disabled");
    element.removeAttribute("aria-disabled");
    element.addEventListener("click", () => {
      window.Brindle.hideCurrentPopover();
      paste(found);
    });
  });
  return item;
}

/** Adds "Paste block snapshot" and "Paste block link" to the clipboard's sub-menu, if the items have one. */
export function addBlockPasteItems(editor: Editor, docApi: DocApi, items: CommandItem[]): void {
  const subItems = items.find(({ id }) => id === "clipboard")?.subItems;
  if (!subItems || editor.isChildEditor() || editor.isReadOnly()) return;
  const copied = readCopiedBlock(editor, docApi).catch((err: unknown) => {
    Logger.warn("Failed to read the copied block", { err });
    return undefined;
  });
  subItems.push(
    { id: "", text: "-" },
    createItem("paste-block-snapshot", formatText("block.pasteSnapshot"), copied, ({ doc }) => {
      toastOnError(editor.insertDocSnapshot(null, doc, AT_CARET));
    }),
    createItem("paste-block-link", formatText("block.pasteLink"), copied, ({ doc, block, source }) => {
      const name = docData2Text(doc) || `[${block.type}]`;
      editor.insertWikiLink(null, 0, null, {
        name,
        linkId: source.docGuid,
        blockId: block.id,
        secondaryName: source.title,
      });
    }),
  );
}
