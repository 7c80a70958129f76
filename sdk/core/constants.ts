/** Names and limits that several domains share. */
export const constants = {
  /** Parent of the top-level tags. */
  rootTagGuid: "rootTagGuid",
  rootFolderLocation: "/",
  IndexHtml: "index.html",
  /** A note's encrypted package. */
  IndexQmz: "index.qmz",
  DocCover: "doc_cover.png",
  TemplateAbstractImage: "template_abstract_image.png",
  /** Bytes of the largest attachment, and of the largest note with its resources. */
  SizeLimit: 104_857_600,
  /** Bytes of the largest note page. */
  HtmlSizeLimit: 10_485_760,
} as const;
