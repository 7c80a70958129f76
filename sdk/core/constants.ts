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
  DocCover: "doc_cover.png",
  TemplateAbstractImage: "template_abstract_image.png",
  /** Bytes of the largest attachment, and of the largest note with its resources. */
  SizeLimit: 104_857_600,
  /** Bytes of the largest note page. */
  HtmlSizeLimit: 10_485_760,
} as const;

/** Whether the note's body is stored under this name, which no resource may have. */
export function isBodyId(name: string): boolean {
  const { IndexHtml, BaseHtml, SentHtml, IndexQmz } = constants;
  return [IndexHtml, BaseHtml, SentHtml, IndexQmz].some((id) => id === name);
}
