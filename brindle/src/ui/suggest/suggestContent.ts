// What stands inside the popup of the suggestion list.
import { genId } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { t } from "../../locale/i18n.ts";
import { createElement } from "../../utils/dom.ts";
import { Icons } from "../../utils/icons.ts";
import type { SuggestItem, SuggestOptions, SuggestState } from "./SuggestOptions.ts";

export type SuggestRow = HTMLElement & { suggestData: SuggestItem };

export function createLoadingElement(): HTMLElement {
  return Object.assign(createElement("div", ["popover-loading"]), { innerHTML: Icons.loadingIcon });
}

export function createPlaceholderItem({ keyword, placeholder, placeholderNoMatch }: SuggestOptions): SuggestItem {
  const text = keyword ? placeholderNoMatch || t("common.noMatch") : placeholder || t("common.enterContentToSearch");
  return { id: "", iconUrl: "", text, disabled: true, autoWrap: true, placeholder: true };
}

function fillRow(row: HTMLElement, { iconUrl, parts, text, subText }: SuggestItem): void {
  if (iconUrl) Object.assign(createElement("img", ["suggest-item-icon"], row), { src: iconUrl, alt: "" });
  const texts = createElement("span", ["suggest-item-text-container"], row);
  const main = createElement("span", ["suggest-item-text"], texts);
  if (parts?.length) {
    main.classList.add("suggest-item-text-highlight");
    for (const part of parts) {
      createElement("span", ["suggest-item-text-part"], main, part.text).classList.toggle(
        "highlight",
        !!part.highlight,
      );
    }
  } else {
    main.textContent = text || "\u00a0";
  }
  if (subText) createElement("span", ["suggest-item-subtext"], texts, subText);
}

function createRow(editor: Editor, item: SuggestItem, options: SuggestOptions, { loading }: SuggestState): SuggestRow {
  const row = createElement("li", ["suggest-item", ...(item.className?.split(" ").filter(Boolean) ?? [])]);
  row.classList.toggle(EDITOR_CLASS.DISABLED, Boolean(item.disabled));
  row.classList.toggle(EDITOR_CLASS.AUTO_WRAP, Boolean(item.autoWrap));
  if (item.placeholder && loading) row.append(createLoadingElement());
  else if (options.renderSuggestItem) row.append(options.renderSuggestItem(editor, item, options));
  else fillRow(row, item);
  return Object.assign(row, { suggestData: item });
}

/** A panel that a box type draws itself has controls of its own instead. */
function markAsListbox(list: HTMLElement, rows: SuggestRow[]): void {
  Object.assign(list, { role: "listbox", ariaLabel: t("common.suggestions") });
  for (const row of rows) {
    Object.assign(row, { id: genId(), role: "option", ariaDisabled: row.suggestData.disabled ? "true" : null });
  }
}

export function createSuggestContent(
  editor: Editor,
  items: SuggestItem[],
  options: SuggestOptions,
  state: SuggestState,
): { root: HTMLElement; rows: SuggestRow[] } {
  const header = options.renderSuggestHeader?.(editor, items, options, state);
  const rows = items.map((item) => createRow(editor, item, options, state));
  const footer = options.renderSuggestFooter?.(editor, items, options, state);
  const root = createElement("div", ["editor-auto-suggest-root"]);
  if (header) root.append(header);
  const list = createElement("ul", ["editor-auto-suggest-items"], root);
  list.append(...rows);
  if (!options.customSuggest) markAsListbox(list, rows);
  if (footer) root.append(footer);
  return { root, rows };
}
