import type { CommandParams, Editor } from "../../brindle/index.ts";
import { OrvSdkError } from "../../sdk/index.ts";
import { insertPickedFiles } from "./insertPickedFiles.ts";

/** The editor's insertion index for "at the caret". */
const AT_CARET = -2;

type StyleCommand = (editor: Editor, params?: CommandParams) => unknown;

function onText(command: string): StyleCommand {
  return (editor, params) => editor.executeTextCommand(command, params);
}

function onBlocks(command: string): StyleCommand {
  return (editor, params) => editor.executeBlockCommand(command, null, params);
}

const setColor: StyleCommand = (editor, params) => {
  OrvSdkError.assert(typeof params?.colorName === "string", "no colour name");
  editor.executeTextCommand(params.colorName, params);
};

/** Drawn by hand where the build has an editor for that and the note can hold it, else written. */
const insertDiagram: StyleCommand = (editor) =>
  editor.options.cdn?.drawioIframe && !editor.isMarkdownOnly()
    ? editor.insertDrawIO(null, AT_CARET, "")
    : editor.insertMermaid(null, AT_CARET, "");

const STYLE_COMMANDS = {
  bold: onText("style-bold"),
  italic: onText("style-italic"),
  underline: onText("style-underline"),
  link: onText("link"),
  unlink: onText("unlink"),
  formula: onText("inline-math"),
  wikiLink: onText("wiki-link"),
  textColor: setColor,
  backgroundColor: setColor,
  clearColor: onText("clearColor"),
  clearBackground: onText("clearBackground"),
  clearFormat: onText("clearFormat"),
  heading1: onBlocks("toHeading1"),
  heading2: onBlocks("toHeading2"),
  heading3: onBlocks("toHeading3"),
  heading4: onBlocks("toHeading4"),
  heading5: onBlocks("toHeading5"),
  bodyText: onBlocks("toBodyText"),
  unorderedList: onBlocks("toUnorderedList"),
  orderedList: onBlocks("toOrderedList"),
  checkedBox: onBlocks("toCheckbox"),
  clearList: onBlocks("list/remove"),
  quote: onBlocks("toQuoted"),
  alignLeft: onBlocks("alignLeft"),
  alignCenter: onBlocks("alignCenter"),
  alignRight: onBlocks("alignRight"),
  indent: onBlocks("indent"),
  outdent: onBlocks("outdent"),
  image: (editor) => insertPickedFiles(editor, "image"),
  office: (editor) => insertPickedFiles(editor, "office"),
  table: (editor, params) => editor.insertTable(AT_CARET, Number(params?.cols ?? 5), Number(params?.rows ?? 4)),
  code: (editor) => editor.insertCode(AT_CARET, "", ""),
  mermaid: insertDiagram,
  webpage: onBlocks("webpage"),
} satisfies Record<string, StyleCommand>;

/** What the tools beside a note can ask of its view. */
export type StyleCommandName = keyof typeof STYLE_COMMANDS;

/** Acts on the selection. Fails while the editor is read-only. */
export async function executeStyleCommand(
  editor: Editor,
  name: StyleCommandName,
  params?: CommandParams,
): Promise<void> {
  const command: StyleCommand = STYLE_COMMANDS[name];
  await command(editor, params);
}
