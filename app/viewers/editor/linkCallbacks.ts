// The editor's callbacks for what reaches into other notes.
import type { Editor, EditorCallbacks } from "../../../brindle/index.ts";
import { addBlockPasteItems } from "../../editorext/links/blockPasteItems.ts";
import { handleWikiLinkClick } from "../../editorext/links/openWikiLink.ts";
import {
  createWikiLinkIdByName,
  findNotesByName,
  getWikiLinkName,
  getWikiLinks,
  toWikiLink,
} from "../../editorext/links/wikiLinks.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { copyResourcesFromOtherServer } from "./copyResourcesFromOtherServer.ts";

function followLink(editor: Editor, box: Record<string, unknown>, event: MouseEvent): void {
  logFailure(handleWikiLinkClick(getAppStore(), editor, toWikiLink(box), event), "handleWikiLinkClick");
}

const MARKDOWN_FILE = /[^/]+\.md$/i;

/**
 * The path in a link of an imported file to what lay beside it. Anything but a Markdown file may in a browser also be a page
 * of the server.
 */
function toNeighbour(address: string): string | undefined {
  const url = address.startsWith("#") ? null : URL.parse(address, window.location.origin);
  if (url?.origin !== window.location.origin) return undefined;
  return window.orvApp.isDesktopApp || MARKDOWN_FILE.test(url.pathname) ? url.pathname : undefined;
}

/** Opens the note that was imported from the file. */
async function openNeighbour(editor: Editor, path: string): Promise<void> {
  const store = getAppStore();
  const services = getNoteKbServices(store, { kbGuid: editor.auth.appId });
  const [file] = MARKDOWN_FILE.exec(decodeURIComponent(path).normalize()) ?? [];
  const notes = file ? await findNotesByName(services, file.replace(/md$/i, "md")) : [];
  if (notes.length > 0) store.tabs.openNotesInNewTab(notes);
  else void toast.warn(formatText("error.url.format"));
}

/** For every editor of the application. */
export const linkClickCallbacks: EditorCallbacks = {
  onClickLink(editor, event, link) {
    const path = toNeighbour(link.getAttribute("href") ?? "#");
    if (!path) return false;
    event.preventDefault();
    toastOnError(openNeighbour(editor, path), "error.url.format");
    return true;
  },
  onWikiLinkClicked: followLink,
  onDocSnapshotClicked(editor, _block, snapshot, event) {
    const { appId, docId, firstBlockId, title } = (snapshot.meta ?? {}) as Record<string, unknown>;
    if (appId && docId) followLink(editor, { name: title, linkId: docId, blockId: firstBlockId }, event);
  },
};

export function setWikiLinkTexts(): void {
  Object.assign(window.Brindle.boxUtils.getBoxClassByType("wiki-link") ?? {}, {
    suggestPlaceholder: formatText("wikiLink.suggestPlaceholder"),
    suggestPlaceholderNoMatch: formatText("wikiLink.suggestPlaceholderNoMatch"),
  });
}

/** For an editor in which somebody writes a note of this knowledge base. */
export function createLinkCallbacks(store: AppStore, kbGuid: string): EditorCallbacks {
  const services = () => getNoteKbServices(store, { kbGuid });
  return {
    onGetWikiLinkItems: (_editor, query) => getWikiLinks(services(), query),
    onCreateWikiLinkId: (_editor, name) => createWikiLinkIdByName(services(), name),
    onGetWikiLinkName: (_editor, box) => getWikiLinkName(kbGuid, toWikiLink(box)),
    onCopyResourcesFromOtherServer: (editor, source, names) =>
      copyResourcesFromOtherServer(store, editor, source, names),
    onGetBlockCommand(editor, _block, _detail, place, _element, items) {
      if (place === "menu") addBlockPasteItems(editor, services().docApi, items);
      return [];
    },
  };
}
