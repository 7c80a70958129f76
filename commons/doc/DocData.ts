/** Formats of a run of text, or the record of an inline box. In a change, null removes a key. */
export type TextAttributes = Record<string, unknown>;

/** One run of a stored text. An inline box is a run of one blank whose attributes have `box`. */
export interface TextOp {
  insert: string;
  attributes?: TextAttributes;
}

/** One step of a change to a text: exactly one of `insert`, `retain` and `delete`. Units are UTF-16 code units. */
export interface TextChangeOp {
  insert?: string;
  retain?: number;
  delete?: number;
  attributes?: TextAttributes;
}

/** The attributes of the run that stands for an inline box, with the fields of its type beside these. */
export interface BoxData {
  box: true;
  id: string;
  type: string;
  /** In ms since 1970. */
  created?: number;
  [field: string]: unknown;
}

export type BlockAlign = "left" | "center" | "right" | "justify";

export interface BlockLock {
  /** When the lock was set, in ms since 1970. */
  locked: number;
  userId: string;
  displayName: string;
  /** MD5 of the user's id, "|" and a pass phrase that lets others unlock the block. */
  password?: string;
}

/** Everything of a block but its text. Fields without a value are left out, never null. */
export interface BlockFields {
  id: string;
  /** Any string: a note may hold types that this version does not know. */
  type: string;
  heading?: number;
  headingCollapsed?: boolean;
  quoted?: boolean;
  padding?: number;
  comments?: string[];
  styles?: string[];
  align?: BlockAlign;
  lock?: BlockLock;
  markerData?: string;
  markerWidth?: number;
  markerExpired?: boolean;
  inlineStyle?: string;
  /** Ids of the child containers of a table or code block; each is a top-level key of the document. */
  children?: string[];
  [field: string]: unknown;
}

/** A block as it is stored. Embed blocks have no `text`. */
export interface DocBlock extends BlockFields {
  text?: TextOp[];
}

export const MAX_LIST_LEVEL = 8;

export interface ListBlockFields {
  level: number;
  ordered: boolean;
  start: number;
  /** Names one run of items; they need not be neighbours. */
  groupId: string;
  checkbox?: "checked" | "unchecked";
  textOnly?: boolean;
  viewAsMindmap?: boolean;
}

export interface CodeBlockFields {
  /** Exactly one container, which holds the "code-line" blocks. */
  children: string[];
  /** A name or a key of `LANGUAGES`. */
  language?: string;
  disableWrap?: boolean;
  /** All lines joined with "\n". */
  code?: string;
}

/** Values of single cells stand beside these as "<cell id>_colSpan", "_rowSpan", "_align", "_background", "_fontColor". */
export interface TableBlockFields {
  rows: number;
  cols: number;
  /** Cells in row-major order; a slot covered by another cell's span has no entry. */
  children: string[];
  colsWidth?: number[];
  noBorder?: boolean;
  chart?: boolean;
  isStripeStyle?: boolean;
  hasRowTitle?: boolean;
  hasColTitle?: boolean;
}

/** Owned by the plug-in of the embed type. */
export interface EmbedData {
  /** Resource name or address; several pictures are joined with "|". */
  src?: string;
  /** Only while the file is on its way: what the device that has it knows it by. */
  uploadId?: string;
  [field: string]: unknown;
}

/** Values of single pictures stand beside these as "<MD5 of the source>_width", "_height", "_title", and so on. */
export interface ImageEmbedData extends EmbedData {
  src: string;
  exportSpec?: { type: string; data: string }[];
  /** Local address shown while the upload runs. */
  previewUrl?: string;
}

export interface MediaEmbedData extends EmbedData {
  src: string;
  width?: number;
  height?: number;
  fileName?: string;
  fileSize?: number;
  fileType?: string;
  previewType?: string;
  customType?: string;
}

export interface EmbedBlockFields {
  embedType: string;
  embedData: EmbedData;
}

export type ListDocBlock = DocBlock & ListBlockFields;
export type CodeDocBlock = DocBlock & CodeBlockFields;
export type TableDocBlock = DocBlock & TableBlockFields;
export type EmbedDocBlock = DocBlock & EmbedBlockFields;

/** Empty in a stored note; a copied selection says where it came from. */
export interface DocMeta {
  appId?: string;
  docId?: string;
  title?: string;
  firstBlockId?: string;
  /** In a comment: the block that it returns to when its mark is lost. */
  blockId?: string;
  /** Who brought back the version that this document was created from. */
  revertedBy?: { userId: string; displayName: string };
  [field: string]: unknown;
}

/** The whole content of a note. Child containers are further keys; read them with `getContainerBlocks`. */
export interface DocData {
  blocks: DocBlock[];
  comments: Record<string, CommentData>;
  meta?: DocMeta;
  /** Belongs to the editing service; passes through the editor untouched, as `commentators` does. */
  authors?: unknown[];
  commentators?: unknown[];
  [containerId: string]: unknown;
}

/** A comment or reply. Its content is a small document of its own. */
export interface CommentData extends DocData {
  id: string;
  /** Id of the thread's first comment. */
  groupId: string;
  userId: string;
  displayName: string;
  avatarUrl: string;
  /** The commented text when the thread began. */
  abstract: string;
  created: number;
  modified: number;
}

/** Key of the root container. */
export const ROOT_CONTAINER = "blocks";

export function isContainerKey(doc: DocData, key: string): boolean {
  return (key === ROOT_CONTAINER || key.startsWith("_")) && Array.isArray(doc[key]);
}

/** The stored list itself, not a copy; undefined when the document has no such list. */
export function getContainerBlocks(doc: DocData, containerId: string): DocBlock[] | undefined {
  const blocks = doc[containerId];
  return Array.isArray(blocks) ? (blocks as DocBlock[]) : undefined;
}

export function isListDocBlock(block: DocBlock): block is ListDocBlock {
  return block.type === "list";
}

export function isCodeDocBlock(block: DocBlock): block is CodeDocBlock {
  return block.type === "code";
}

export function isTableDocBlock(block: DocBlock): block is TableDocBlock {
  return block.type === "table";
}

export function isEmbedDocBlock(block: DocBlock): block is EmbedDocBlock {
  return block.type === "embed" && typeof block.embedData === "object" && block.embedData !== null;
}

const SOURCES_WITHOUT_FILE = new Set<unknown>(["empty", "loading", "progress", "error"]);

/** Whether it stands for a file that is on its way, or that has failed to come. What was read from a text never does. */
export function isPlaceholder(block: DocBlock): boolean {
  if (!isEmbedDocBlock(block)) return false;
  const { src, uploadId, exportSpec } = block.embedData;
  return SOURCES_WITHOUT_FILE.has(src) && (uploadId ?? exportSpec) !== undefined;
}
