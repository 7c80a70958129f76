import { groupBy } from "es-toolkit";
import type { Editor } from "../../editor/Editor.ts";
import { getBlocksInGroup, getParentContainer } from "../container/navigation.ts";
import { getLevel, getLi, isTextOnly } from "./listElement.ts";

/** In the page each item is a list of its own. This tells screen readers its place in the list that people see. */
export function tellListPlaces(editor: Editor): void {
  const told = new Set<HTMLElement | undefined>();
  for (const content of editor.rootContainer().querySelectorAll<HTMLElement>("ol[groupId]")) {
    const group = getBlocksInGroup(getParentContainer(content), content.getAttribute("groupId") ?? "");
    if (told.has(group[0])) continue;
    told.add(group[0]);
    const levels = groupBy(
      group.filter((block) => !isTextOnly(block)),
      getLevel,
    );
    for (const items of Object.values(levels)) {
      items.forEach((block, index) => {
        const item = getLi(block);
        item.ariaPosInSet = String(index + 1);
        item.ariaSetSize = String(items.length);
      });
    }
  }
}
