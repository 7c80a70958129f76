// These values reach stored documents, the page and the style sheets, so none of them may change.

/** Attributes that say what a page node is. */
export const BLOCK_ATTR = {
  NODE_TYPE: "data-node-type",
  BLOCK_TYPE: "data-block-type",
  BOX_TYPE: "data-box-type",
  EMBED_TYPE: "data-embed-type",
} as const;

/** Values of "data-node-type". */
export const NODE_TYPE = {
  CONTAINER: "container",
  BLOCK: "block",
  BOX: "box",
  EMBED: "embed",
} as const;
export type NODE_TYPE = (typeof NODE_TYPE)[keyof typeof NODE_TYPE];

/** Events of an editor's own emitter. */
export const EDITOR_EVENT = {
  RESIZE: "resize",
  THEME_MODE_CHANGE: "themeModeChange",
  ELEMENT_REMOVE: "elementRemove",
} as const;
export type EDITOR_EVENT = (typeof EDITOR_EVENT)[keyof typeof EDITOR_EVENT];

/** The built-in values of a block's `type`. */
export const BLOCK_TYPE = {
  TEXT: "text",
  HEADING: "heading",
  LIST: "list",
  TABLE: "table",
  EMBED: "embed",
  CODE_LINE: "code-line",
  CODE: "code",
} as const;
export type BLOCK_TYPE = (typeof BLOCK_TYPE)[keyof typeof BLOCK_TYPE];

/** The built-in values of an inline box's `type`. */
export const BOX_TYPE = {
  FAKE_CARET: "fake-caret",
  TAG: "tag",
  WIKI_LINK: "wiki-link",
  MENTION: "mention",
  MATH: "math",
  CALENDAR: "calendar",
  LOADING: "loading",
  INPUT: "input",
  FILE: "file",
  HISTORY_DELETED: "history-deleted",
  BR: "br",
  IMAGE: "image",
  ANCHOR: "anchor",
} as const;
export type BOX_TYPE = (typeof BOX_TYPE)[keyof typeof BOX_TYPE];

/** The built-in values of an embed block's `embedType`. */
export const EMBED_TYPE = {
  IMAGE: "image",
  AUDIO: "audio",
  VIDEO: "video",
  DRAWIO: "drawio",
  MERMAID: "mermaid",
  FLOWCHART: "flowchart",
  HR: "hr",
  MATHJAX: "math",
  OFFICE: "office",
  WEBPAGE: "webpage",
  CHARTJS: "chartjs",
  TOC: "toc",
  PLANTUML: "plantuml",
  SNAPSHOT: "snapshot",
} as const;
export type EMBED_TYPE = (typeof EMBED_TYPE)[keyof typeof EMBED_TYPE];

/** The shapes a selection can have. */
export const SelectionDetailType = {
  ONE_TEXT_BLOCK: "ONE_TEXT_BLOCK",
  ONE_FULL_COMPLEX_BLOCK: "ONE_FULL_COMPLEX_BLOCK",
  ONE_EMBED_BLOCK: "ONE_EMBED_BLOCK",
  MULTI_BLOCKS: "MULTI_BLOCKS",
  INVALID: "INVALID",
} as const;
export type SelectionDetailType = (typeof SelectionDetailType)[keyof typeof SelectionDetailType];

/** How a file shows in a document. */
export const FilePreviewType = {
  CARD: "card",
  LINK: "link",
  PREVIEW: "preview",
} as const;
export type FilePreviewType = (typeof FilePreviewType)[keyof typeof FilePreviewType];

/** What a media source holds while there is no resource behind it. */
export const ReservedMediaSrcType = {
  Empty: "empty",
  Loading: "loading",
  Progress: "progress",
  Error: "error",
} as const;
export type ReservedMediaSrcType = (typeof ReservedMediaSrcType)[keyof typeof ReservedMediaSrcType];

/** Kinds of field in the input dialog. */
export const DialogInputType = {
  INPUT: "input",
  TEXTAREA: "textarea",
} as const;
export type DialogInputType = (typeof DialogInputType)[keyof typeof DialogInputType];

/** Class names of the input dialog. */
export const INPUT_DIALOG_CLASS = {
  Content: "dialog-input-content",
} as const;

/** True while a source still waits for its resource. "error" is an outcome, so it does not count. */
export function isReservedMediaSrc(src: unknown): boolean {
  const { Empty, Loading, Progress } = ReservedMediaSrcType;
  return src === Empty || src === Loading || src === Progress;
}

/** A resource name as one segment of a path. */
export function encodeResourceName(name: string): string {
  return encodeURIComponent(name);
}
