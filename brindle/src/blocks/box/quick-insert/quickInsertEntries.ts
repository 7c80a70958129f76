/** What the quick-insert menu offers, and what each entry does. */
import { partition } from "es-toolkit";
import type { Editor } from "../../../editor/Editor.ts";
import { BOX_TYPE } from "../../../interface/enums.ts";
import type { QuickInsertMenuItem } from "../../../interface/QuickInsertMenuItem.ts";
import { i18n } from "../../../locale/i18n.ts";
import { Icons } from "../../../utils/icons.ts";
import { QUICK_INSERT_MENUS_ORDER } from "../../../utils/menuOrders.ts";
import { hasDiagramEditor } from "../../../plugins/embeds/drawio/editDiagram.ts";
import { getAllBlockAutoSuggestItems } from "../../blockRegistry.ts";
import { getMediaEntries, MEDIA_ACTIONS } from "./mediaEntries.ts";

/** The place of a new block that means "at the caret". */
const AT_CARET = -2;

type Action = (editor: Editor, block: HTMLElement) => unknown;

const blockCommand =
  (command: string): Action =>
  (editor, block) =>
    editor.executeBlockCommand(command, block);

/** By the id of an entry; a host's entry may use one of them. */
export const QUICK_INSERT_ACTIONS = new Map<string, Action>([
  ["h1", blockCommand("toHeading1")],
  ["h2", blockCommand("toHeading2")],
  ["h3", blockCommand("toHeading3")],
  ["todo", blockCommand("toCheckbox")],
  ["quote", (editor, block) => editor.setBlockQuoted(block, !editor.isBlockQuoted(block))],
  ["code", (editor) => editor.insertCode(AT_CARET, "", "")],
  ["link", (editor) => editor.executeTextCommand("link")],
  ["math", (editor) => editor.insertBox(BOX_TYPE.MATH, null, {}, { showAutoSuggest: true })],
  ["line", (editor) => editor.insertHorizontalLine(null, AT_CARET, { breakText: true })],
  ...MEDIA_ACTIONS,
  ["uml", (editor) => editor.insertDrawIO(null, AT_CARET, "", { breakText: true })],
  ["table", (editor) => editor.insertTable(AT_CARET, 4, 4)],
  ["column", (editor) => editor.insertLayout(AT_CARET, 2)],
  ["web", blockCommand("webpage")],
]);

function createEntry(
  id: keyof typeof QUICK_INSERT_MENUS_ORDER,
  text: string,
  info: string,
  shortcut: string,
  icon: string,
): QuickInsertMenuItem {
  const data = { info, shortcut, icon, supportMarkdown: true };
  return { id, order: QUICK_INSERT_MENUS_ORDER[id], text, subText: `/${id}`, iconUrl: "", data };
}

/** The shortcuts are the initials of the Chinese names. */
function getBuiltInEntries(): QuickInsertMenuItem[] {
  const { fontType, quickInsert: texts } = i18n;
  return [
    createEntry("h1", fontType.heading1, texts.h1Info, "bt1", Icons.heading1Icon),
    createEntry("h2", fontType.heading2, texts.h2Info, "bt2", Icons.heading2Icon),
    createEntry("h3", fontType.heading3, texts.h3Info, "bt3", Icons.heading3Icon),
    createEntry("todo", texts.todo, texts.todoInfo, "db", Icons.checkboxIcon),
    createEntry("quote", texts.quote, texts.quoteInfo, "yy", Icons.quoteIcon),
    createEntry("code", texts.codeBlock, texts.codeInfo, "dm", Icons.codeIcon),
    createEntry("link", texts.link, texts.linkInfo, "lj", Icons.linkIcon),
    createEntry("math", texts.math, texts.mathInfo, "gs", Icons.mathIcon),
    createEntry("line", texts.line, texts.lineInfo, "fgx", Icons.lineIcon),
  ];
}

function getDiagramEntries(editor: Editor): QuickInsertMenuItem[] {
  const data = { shortcut: "lct", icon: Icons.graphIcon };
  return hasDiagramEditor(editor) ? [{ ...createEntry("uml", i18n.quickInsert.uml, "", "", ""), data }] : [];
}

/** Any page, then each of the host's sites. */
function getWebEntries({ options }: Editor): QuickInsertMenuItem[] {
  const entry = (text: string, type: string, icon: string): QuickInsertMenuItem => {
    const onClick = (editor: Editor) => editor.executeBlockCommand("webpage", null, { type });
    return { id: "web", text, subText: `/${type}`, iconUrl: "", data: { shortcut: "wy", icon, onClick } };
  };
  const sites = options.allowedWebPages.map(({ name, type, icon }) => entry(name, type, icon || Icons.webIcon));
  return [entry(i18n.quickInsert.web, "web", Icons.webIcon), ...sites];
}

/** Whether the keyword is the entry's typed form, shortcut or a word of its name, or how the name begins. */
function isCalled({ text, subText, data }: QuickInsertMenuItem, keyword: string): boolean {
  const name = text.toLowerCase();
  const names = [subText?.slice(1), data?.shortcut, ...name.split(/\s+/)];
  return names.includes(keyword) || (keyword.length >= 3 && name.startsWith(keyword));
}

/** With `mayBeText`, as in "80 km /h", only an entry that is called by its name is there for the Enter key. */
export function findQuickInsertEntries(editor: Editor, keyword: string, mayBeText = false): QuickInsertMenuItem[] {
  const { quickInsertMenus: hostEntries = [] } = editor.options;
  const entries = [
    ...getBuiltInEntries(),
    ...getMediaEntries(editor),
    ...getDiagramEntries(editor),
    createEntry("table", i18n.quickInsert.table, i18n.quickInsert.tableInfo, "bg", Icons.tableIcon),
    ...getAllBlockAutoSuggestItems(editor).keys(),
    ...getWebEntries(editor),
    ...hostEntries,
  ];
  const orderOf = ({ order = QUICK_INSERT_MENUS_ORDER.MAX }: QuickInsertMenuItem) => order;
  if (hostEntries.length > 0) entries.sort((a, b) => orderOf(a) - orderOf(b));
  const typed = keyword.toLowerCase();
  const found = entries.filter(({ text, subText, data }) => {
    if (editor.isMarkdownOnly() && !data?.supportMarkdown) return false;
    return [subText, data?.shortcut, text].join("").toLowerCase().includes(typed);
  });
  if (!mayBeText) return found;
  const [called, others] = partition(found, (entry) => isCalled(entry, typed));
  return [...called, ...others.map((entry) => ({ ...entry, aside: true }))];
}
