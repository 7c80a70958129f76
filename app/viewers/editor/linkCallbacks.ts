// The editor's callbacks for what reaches into other notes.
import type { Editor, EditorCallbacks } from "../../../brindle/index.ts";
import { addBlockPasteItems } from "../../editorext/links/blockPasteItems.ts";
import { handleWikiLinkClick } from "../../editorext/links/openWikiLink.ts";
import { createWikiLinkIdByName, getWikiLinkName, getWikiLinks, toWikiLink } from "../../editorext/links/wikiLinks.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { copyResourcesFromOtherServer } from "./copyResourcesFromOtherServer.ts";

function followLink(editor: Editor, box: Record<string, unknown>, event: MouseEvent): void {
  logFailure(handleWikiLinkClick(getAppStore(), editor, toWikiLink(box), event), "handleWikiLinkClick");
}

/** Links of imported files to what lay beside them. The desktop's pages have no such neighbours. */
function leadsNowhere(address: string): boolean {
  const { origin } = window.location;
  return window.orvApp.isDesktopApp && !address.startsWith("#") && URL.parse(address, origin)?.origin === origin;
}

/** For every editor of the application. */
export const linkClickCallbacks: EditorCallbacks = {
  onClickLink(_editor, event, link) {
    if (!leadsNowhere(link.getAttribute("href") ?? "#")) return false;
    event.preventDefault();
    void toast.warn(formatText("error.url.format"));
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
