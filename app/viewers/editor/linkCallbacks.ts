// The editor's callbacks for what reaches into other notes.
import { decodeEscapes } from "../../../base/index.ts";
import type { Editor, EditorCallbacks } from "../../../brindle/index.ts";
import { addBlockPasteItems } from "../../editorext/links/blockPasteItems.ts";
import { findNotesOfFile } from "../../editorext/links/findNotesOfFile.ts";
import { handleWikiLinkClick } from "../../editorext/links/openWikiLink.ts";
import { createWikiLinkIdByName, getWikiLinkName, getWikiLinks, toWikiLink } from "../../editorext/links/wikiLinks.ts";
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

/**
 * Whether a link leads to what lay beside an imported file. Anything but a Markdown file may in a browser also be a page of
 * the server.
 */
function leadsToNeighbour(address: string): boolean {
  const url = address.startsWith("#") ? null : URL.parse(address, window.location.origin);
  if (url?.origin !== window.location.origin) return false;
  return window.orvApp.isDesktopApp || /\.(md|markdown)$/i.test(url.pathname);
}

async function openNeighbour(editor: Editor, address: string): Promise<void> {
  const store = getAppStore();
  const services = getNoteKbServices(store, { kbGuid: editor.auth.appId });
  const notes = await findNotesOfFile(services, address, editor.docId());
  if (notes.length > 0) return store.tabs.openNotesInNewTab(notes);
  const name = decodeEscapes(address.replace(/[?#].*/s, ""));
  void toast.warn(formatText("error.noLinkedNote", { name }));
}

/** For every editor of the application. */
export const linkClickCallbacks: EditorCallbacks = {
  onClickLink(editor, event, link) {
    const address = link.getAttribute("href") ?? "#";
    if (!leadsToNeighbour(address)) return false;
    event.preventDefault();
    toastOnError(openNeighbour(editor, address));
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
    onCreateWikiLinkId: (_editor, name) => createWikiLinkIdByName(store, services(), name),
    onGetWikiLinkName: (_editor, box) => getWikiLinkName(kbGuid, toWikiLink(box)),
    onCopyResourcesFromOtherServer: (editor, source, names) =>
      copyResourcesFromOtherServer(store, editor, source, names),
    onGetBlockCommand(editor, _block, _detail, place, _element, items) {
      if (place === "menu") addBlockPasteItems(editor, services().docApi, items);
      return [];
    },
  };
}
