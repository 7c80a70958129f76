import { reaction } from "mobx";
import type { Disposer } from "../../../base/index.ts";
import type { Editor } from "../../../brindle/index.ts";
import { getWikiLinkName, toWikiLink } from "../../editorext/links/wikiLinks.ts";
import { getKbReferences } from "../../store/references/KbReferences.ts";

/** The index changes at every pause in the typing. */
const REDRAW_DELAY_MS = 500;

/** Redraws the links whose notes have got another title, or whose titles weren't known yet. */
export function followLinkNames(editor: Editor, kbGuid: string): Disposer {
  const redraw = () => {
    if (!editor.loaded) return;
    for (const element of editor.rootContainer().querySelectorAll<HTMLElement>(".box-wiki-link")) {
      const shown = element.querySelector(".box-wiki-link-name")?.textContent;
      const name = getWikiLinkName(kbGuid, toWikiLink(editor.getBoxData(element.id)));
      if (name && name !== shown) editor.updateBoxData(element.id, {}, true);
    }
  };
  // A new object each time, for the index is changed in place.
  return reaction(() => ({ index: getKbReferences(kbGuid).index }), redraw, { delay: REDRAW_DELAY_MS });
}
