import type { CommandStatus, Editor } from "../../../brindle/index.ts";
import { FontBackgroundColorArr, FontColorArr } from "../../editorext/palette/paletteColors.ts";
import type { NoteCommandStatus } from "../../store/slices/NoteViewsSlice.ts";

const BACKGROUNDS = [...FontBackgroundColorArr.light, ...FontBackgroundColorArr.dark];

const ALL_DISABLED: Required<NoteCommandStatus> = {
  heading: "disabled",
  bold: "disabled",
  italic: "disabled",
  underline: "disabled",
  unorderedList: "disabled",
  orderedList: "disabled",
  align: "disabled",
  checkbox: "disabled",
  link: "disabled",
  quoted: "disabled",
  textColor: "disabled",
  backgroundColor: "disabled",
  indent: "disabled",
  outdent: "disabled",
  image: "disabled",
  office: "disabled",
  table: "disabled",
  code: "disabled",
  formula: "disabled",
  mermaid: "disabled",
  webpage: "disabled",
};

/** The editor's status of its selection, in the words of the tools beside the note. */
export function formatNoteCommandStatus(editor: Editor, status: CommandStatus): NoteCommandStatus {
  const { startBlock, endBlock, startComplexBlock, endComplexBlock } = editor.getSelectionDetail();
  if (!startBlock || !endBlock) return ALL_DISABLED;
  const isList = status.type === "list";
  return {
    heading: status.heading as number | undefined,
    bold: status["style-bold"] === true,
    italic: status["style-italic"] === true,
    underline: status["style-underline"] === true,
    unorderedList: isList && !status.ordered && !status.checkbox,
    orderedList: isList && Boolean(status.ordered),
    align: (status.align as string | undefined) ?? "left",
    checkbox: Boolean(status.checkbox),
    link: Boolean(status.link) && status.link !== "disabled" && status.link !== "enabled",
    quoted: status.quoted === true,
    table: startComplexBlock || endComplexBlock ? "disabled" : undefined,
    textColor: FontColorArr.find(({ key }) => status[key] === true)?.key,
    backgroundColor: BACKGROUNDS.find(({ key }) => status[key] === true)?.key,
  };
}
