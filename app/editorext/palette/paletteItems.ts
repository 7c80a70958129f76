import {
  AlignCenter,
  AlignLeft,
  AlignRight,
  Bold,
  Code,
  Globe,
  Heading1,
  Heading2,
  Heading3,
  Heading4,
  Heading5,
  Image,
  IndentDecrease,
  IndentIncrease,
  Italic,
  Link,
  List,
  ListOrdered,
  type LucideIcon,
  Paperclip,
  Quote,
  Sigma,
  SquareCheck,
  Table,
  Underline,
  Workflow,
} from "lucide-react";
import { isLiteNote } from "../../../base/index.ts";
import type { StyleCommandName } from "../../viewkit/executeStyleCommand.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { isCoEditNote, isOutlineNote } from "../../store/notes/noteKinds.ts";
import type { NoteCommandStatus } from "../../store/slices/NoteViewsSlice.ts";
import type { Tip } from "../toolbarKit/ToolbarTooltip.tsx";

type ItemKey = keyof NoteCommandStatus;

export interface PaletteItem {
  key: ItemKey;
  Icon: LucideIcon;
  tip: Tip;
  command: StyleCommandName;
  /** The status entry under which the button shows as pressed. Without one it never does. */
  activeValue?: unknown;
  /** Sent in place of `command` while the button is pressed. */
  offCommand?: StyleCommandName;
  closesPalette?: boolean;
  /** The command opens a field for the source of what it inserts. */
  opensField?: boolean;
}

const tip = (mainTipId: MessageId, shortcut?: string, subTipId?: MessageId): Tip => ({ mainTipId, shortcut, subTipId });

const HEADING_ICONS = { 1: Heading1, 2: Heading2, 3: Heading3, 4: Heading4, 5: Heading5 };

export const HEADING_ITEMS = ([1, 2, 3, 4, 5] as const).map((level): PaletteItem => ({
  key: "heading",
  Icon: HEADING_ICONS[level],
  tip: tip(`styleModal.heading${level}`, `CtrlOrCmd+${level}`, `styleModal.heading${level}Info`),
  command: `heading${level}`,
  activeValue: level,
  offCommand: "bodyText",
}));

const toggle = { activeValue: true };
const list = { activeValue: true, offCommand: "clearList" } as const;

export const FORMAT_ITEMS: PaletteItem[] = [
  {
    key: "bold",
    Icon: Bold,
    command: "bold",
    ...toggle,
    tip: tip("styleModal.bold", "CtrlOrCmd+B", "styleModal.boldInfo"),
  },
  {
    key: "italic",
    Icon: Italic,
    command: "italic",
    ...toggle,
    tip: tip("styleModal.italic", "CtrlOrCmd+I", "styleModal.italicInfo"),
  },
  {
    key: "underline",
    Icon: Underline,
    command: "underline",
    ...toggle,
    tip: tip("styleModal.underline", "CtrlOrCmd+U"),
  },
  {
    key: "unorderedList",
    Icon: List,
    command: "unorderedList",
    ...list,
    tip: tip("styleModal.unorderedList", "CtrlOrCmd+Shift+L", "styleModal.unorderedListInfo"),
  },
  {
    key: "orderedList",
    Icon: ListOrdered,
    command: "orderedList",
    ...list,
    tip: tip("styleModal.orderedList", "CtrlOrCmd+Shift+U", "styleModal.orderedListInfo"),
  },
  { key: "indent", Icon: IndentIncrease, command: "indent", tip: tip("styleModal.indent", "Tab") },
  { key: "outdent", Icon: IndentDecrease, command: "outdent", tip: tip("styleModal.outdent", "Shift+Tab") },
  {
    key: "align",
    Icon: AlignLeft,
    command: "alignLeft",
    activeValue: "left",
    tip: tip("styleModal.alignLeft", "CtrlOrCmd+Alt+L"),
  },
  {
    key: "align",
    Icon: AlignCenter,
    command: "alignCenter",
    activeValue: "center",
    tip: tip("styleModal.alignCenter", "CtrlOrCmd+Alt+E"),
  },
  {
    key: "align",
    Icon: AlignRight,
    command: "alignRight",
    activeValue: "right",
    tip: tip("styleModal.alignRight", "CtrlOrCmd+Alt+R"),
  },
];

export const BLOCK_ITEMS: PaletteItem[] = [
  {
    key: "checkbox",
    Icon: SquareCheck,
    command: "checkedBox",
    ...list,
    tip: tip("styleModal.checkbox", "CtrlOrCmd+Alt+T", "styleModal.checkboxInfo"),
  },
  {
    key: "link",
    Icon: Link,
    command: "link",
    ...toggle,
    offCommand: "unlink",
    closesPalette: true,
    tip: tip("styleModal.link", "CtrlOrCmd+K", "styleModal.linkInfo"),
  },
  {
    key: "quoted",
    Icon: Quote,
    command: "quote",
    ...toggle,
    tip: tip("styleModal.quoted", "CtrlOrCmd+Alt+>", "styleModal.quotedInfo"),
  },
];

export const INSERT_ITEMS: PaletteItem[] = [
  { key: "image", Icon: Image, command: "image", tip: tip("styleModal.image") },
  { key: "table", Icon: Table, command: "table", tip: tip("styleModal.table") },
  { key: "code", Icon: Code, command: "code", tip: tip("styleModal.code", undefined, "styleModal.codeInfo") },
  {
    key: "formula",
    Icon: Sigma,
    command: "formula",
    opensField: true,
    tip: tip("styleModal.formula", undefined, "styleModal.formulaInfo"),
  },
  {
    key: "mermaid",
    Icon: Workflow,
    command: "mermaid",
    closesPalette: true,
    opensField: true,
    tip: tip("styleModal.mermaid"),
  },
  { key: "webpage", Icon: Globe, command: "webpage", closesPalette: true, tip: tip("styleModal.webpage") },
  { key: "office", Icon: Paperclip, command: "office", tip: tip("styleModal.file") },
];

/** What a kind of note cannot hold. */
export function missingItems(noteType: string | undefined): ItemKey[] {
  if (isCoEditNote(noteType)) return [];
  if (isLiteNote(noteType))
    return ["underline", "indent", "outdent", "align", "textColor", "backgroundColor", "webpage"];
  if (isOutlineNote(noteType))
    return [
      "unorderedList",
      "orderedList",
      "align",
      "checkbox",
      "link",
      "quoted",
      "table",
      "code",
      "formula",
      "mermaid",
      "webpage",
      "office",
    ];
  return ["link", "quoted", "formula", "mermaid", "webpage", "office"];
}
