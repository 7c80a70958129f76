/** Names and limits that several domains share. */
export const constants = {
  /** Parent of the top-level tags. */
  rootTagGuid: "rootTagGuid",
  rootFolderLocation: "/",
  IndexHtml: "index.html",
  /** Beside a page that was changed here: the one that the server had, from which it was made. */
  BaseHtml: "index.base.html",
  /** Beside a page that was changed since it was sent: the one that went out, while nobody knows whether it has arrived. */
  SentHtml: "index.sent.html",
  /** A note's encrypted package. */
  IndexQmz: "index.qmz",
  /** The two pages above, encrypted while the note is locked. */
  BaseQmz: "index.base.qmz",
  SentQmz: "index.sent.qmz",
  /** Another device's newer package, until somebody unlocks the note here. The one here isn't sent before. */
  OtherQmz: "index.other.qmz",
  DocCover: "doc_cover.png",
  TemplateAbstractImage: "template_abstract_image.png",
  /** Bytes of the largest attachment, and of the largest note with its resources. */
  SizeLimit: 104_857_600,
  /** Bytes of the largest file that the server takes. */
  FileSizeLimit: 115_343_360,
  /** Bytes of the largest note page. */
  HtmlSizeLimit: 10_485_760,
} as const;

/** Whether a text is stored under this name from which the note's unsent one was made. */
export function isBaseId(name: string): boolean {
  const { BaseHtml, SentHtml, BaseQmz, SentQmz } = constants;
  return [BaseHtml, SentHtml, BaseQmz, SentQmz].some((id) => id === name);
}

/** Whether the note's body is stored under this name, which no resource may have. */
export function isBodyId(name: string): boolean {
  const { IndexHtml, IndexQmz, OtherQmz } = constants;
  return isBaseId(name) || [IndexHtml, IndexQmz, OtherQmz].some((id) => id === name);
}
