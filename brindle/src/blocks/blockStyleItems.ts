// Buttons that the text toolbar and the block menu share. They differ in which blocks `run` gives the command to.
import type { BlockAlign } from "../../../commons/index.ts";
import type { CommandItem } from "../interface/CommandItem.ts";
import { t } from "../locale/i18n.ts";
import { Icons } from "../utils/icons.ts";
import { isAllTypeList, LIST_KINDS } from "./list/listElement.ts";

type RunBlockCommand = (command: string) => unknown;

/** The button of the kind that the block already is turns it back into a paragraph. */
export function getListItems(block: HTMLElement, run: RunBlockCommand): CommandItem[] {
  function item(command: keyof typeof LIST_KINDS, textId: string, icon: string): CommandItem {
    const kind = LIST_KINDS[command];
    const isKind = () => isAllTypeList([block], kind);
    const onClick = () => run(isKind() ? "toBodyText" : command);
    return { id: "", text: t(textId), icon, data: kind, checked: isKind(), onClick };
  }
  return [
    item("toUnorderedList", "list.toUnordered", Icons.unOrderListIcon),
    item("toOrderedList", "list.toOrdered", Icons.orderListIcon),
    item("toCheckbox", "blocks.todo", Icons.checkboxIcon),
  ];
}

export function getAlignItems(align: BlockAlign | null | undefined, run: RunBlockCommand): CommandItem[] {
  const shown = align === "center" || align === "right" ? align : "left";
  function item(command: "alignLeft" | "alignCenter" | "alignRight", data: BlockAlign): CommandItem {
    const [text, icon] = [t(`formatType.${command}`), Icons[`${command}Icon`]];
    return { id: "", text, icon, data, checked: data === shown, onClick: () => run(command) };
  }
  return [item("alignLeft", "left"), item("alignCenter", "center"), item("alignRight", "right")];
}
