import * as lucide from "lucide-static";

/** Sizes a drawing to 16 px. The inline fill outranks the sheets, which fill a host's drawings with the text colour. */
function icon(svg: string): string {
  const shapes = svg
    .slice(svg.indexOf(">", svg.indexOf("<svg")) + 1, svg.lastIndexOf("</svg>"))
    .replace(/>\s+</g, "><");
  const stroke = 'stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"';
  const frame = 'xmlns="http://www.w3.org/2000/svg" width="16" height="16" viewBox="0 0 24 24" aria-hidden="true"';
  return `<svg ${frame} style="fill:none" ${stroke}>${shapes.trim()}</svg>`;
}

/** The icon set's headings end at level 6. */
function headingIcon(digitPath: string): string {
  return icon(`<svg><path d="M4 12h8M4 18V6M12 18V6${digitPath}"/></svg>`);
}

const builtIn = {
  // Text toolbar
  boldIcon: icon(lucide.Bold),
  italicIcon: icon(lucide.Italic),
  underlineIcon: icon(lucide.Underline),
  strikethroughIcon: icon(lucide.Strikethrough),
  superIcon: icon(lucide.Superscript),
  subIcon: icon(lucide.Subscript),
  inlineCodeIcon: icon(lucide.Code),
  fontColorIcon: icon(lucide.Baseline),
  linkIcon: icon(lucide.Link),
  linkOffIcon: icon(lucide.Unlink),
  addCommentIcon: icon(lucide.MessageSquarePlus),
  moreIcon: icon(lucide.Ellipsis),
  checkIcon: icon(lucide.Check),
  // Kinds of blocks
  textIcon: icon(lucide.Type),
  heading1Icon: icon(lucide.Heading1),
  heading2Icon: icon(lucide.Heading2),
  heading3Icon: icon(lucide.Heading3),
  heading4Icon: icon(lucide.Heading4),
  heading5Icon: icon(lucide.Heading5),
  heading6Icon: icon(lucide.Heading6),
  heading7Icon: headingIcon("M17 10h4l-3 8"),
  heading8Icon: headingIcon("M19 10a1.8 1.8 0 1 0 0 3.6a2.2 2.2 0 1 1 0 4.4a2.2 2.2 0 1 1 0-4.4a1.8 1.8 0 1 0 0-3.6"),
  orderListIcon: icon(lucide.ListOrdered),
  unOrderListIcon: icon(lucide.List),
  checkboxIcon: icon(lucide.SquareCheck),
  quoteIcon: icon(lucide.Quote),
  codeIcon: icon(lucide.SquareCode),
  mathIcon: icon(lucide.Sigma),
  lineIcon: icon(lucide.Minus),
  tableIcon: icon(lucide.Table),
  imageIcon: icon(lucide.Image),
  videoIcon: icon(lucide.Video),
  audioIcon: icon(lucide.Music),
  officeIcon: icon(lucide.Paperclip),
  webIcon: icon(lucide.Globe),
  graphIcon: icon(lucide.Workflow),
  alignLeftIcon: icon(lucide.TextAlignStart),
  alignCenterIcon: icon(lucide.TextAlignCenter),
  alignRightIcon: icon(lucide.TextAlignEnd),
  // Headings and lists
  collapsedIcon: icon(lucide.ChevronRight),
  expandedIcon: icon(lucide.ChevronDown),
  mindmapIcon: icon(lucide.Network),
  closeMindmapIcon: icon(lucide.ListTree),
  fitIcon: icon(lucide.LocateFixed),
  fullscreenIcon: icon(lucide.Maximize),
  exitFullscreenIcon: icon(lucide.Minimize),
  anchorIcon: icon(lucide.Anchor),
  alarmIcon: icon(lucide.AlarmClock),
  addUserIcon: icon(lucide.UserPlus),
  // Code blocks and tables
  copyIcon: icon(lucide.Copy),
  wrapIcon: icon(lucide.TextWrap),
  deleteRowIcon: icon(lucide.Rows3),
  deleteColIcon: icon(lucide.Columns3),
  deleteTableIcon: icon(lucide.Grid2x2X),
  mergeIcon: icon(lucide.TableCellsMerge),
  splitIcon: icon(lucide.TableCellsSplit),
  // Pictures and embeds
  imageLinkIcon: icon(lucide.Link2),
  imageLoadErrorIcon: icon(lucide.ImageOff),
  imagePlaceHolderIcon: icon(lucide.ImagePlus),
  tipsIcon: icon(lucide.Info),
  loadingIcon: icon(lucide.LoaderCircle),
  editIcon: icon(lucide.Pencil),
  helpIcon: icon(lucide.CircleQuestionMark),
  // Files
  officeCardIcon: icon(lucide.PanelTop),
  officeDownloadIcon: icon(lucide.Download),
  officeFullscreenIcon: icon(lucide.Maximize),
  officeLinkIcon: icon(lucide.Link),
  officePreviewIcon: icon(lucide.Eye),
  openOfficeIcon: icon(lucide.ExternalLink),
  editOfficeIcon: icon(lucide.FilePen),
  saveOfficeIcon: icon(lucide.Save),
  filePrefixIcon: icon(lucide.Paperclip),
  filePreviewIcon: icon(lucide.Eye),
  fileDownloadIcon: icon(lucide.Download),
  wordFileIcon: icon(lucide.FileText),
  excelFileIcon: icon(lucide.FileSpreadsheet),
  pptFileIcon: icon(lucide.Presentation),
  pdfFileIcon: icon(lucide.BookText),
  txtFileIcon: icon(lucide.FileType),
  zipFileIcon: icon(lucide.FileArchive),
  imgFileIcon: icon(lucide.FileImage),
  dwgFileIcon: icon(lucide.DraftingCompass),
  rvtFileIcon: icon(lucide.Building2),
  skpFileIcon: icon(lucide.FileBox),
  folderFileIcon: icon(lucide.Folder),
  openFolderFileIcon: icon(lucide.FolderOpen),
  unknownFileIcon: icon(lucide.File),
  // Comments, dialogs, versions and the block handle
  commentIcon: icon(lucide.MessageSquare),
  commentInsertImageIcon: icon(lucide.ImagePlus),
  preCommentIcon: icon(lucide.ChevronUp),
  nextCommentIcon: icon(lucide.ChevronDown),
  deleteIcon: icon(lucide.Trash2),
  closeIcon: icon(lucide.X),
  arrowLeftIcon: icon(lucide.ChevronLeft),
  arrowRightIcon: icon(lucide.ChevronRight),
  playVersionIcon: icon(lucide.Play),
  hookIcon: icon(lucide.Check),
  addCircleIcon: icon(lucide.CirclePlus),
  moreCircleIcon: icon(lucide.GripVertical),
  referenceIcon: icon(lucide.CornerDownRight),
  // Finding and history
  prevIcon: icon(lucide.ChevronUp),
  nextIcon: icon(lucide.ChevronDown),
  findIcon: icon(lucide.Search),
  undoIcon: icon(lucide.Undo2),
  redoIcon: icon(lucide.Redo2),
  reSizeIcon: icon(lucide.Scaling),
  // Built-in web page sites
  bilibiliIcon: icon(lucide.Tv),
  youkuIcon: icon(lucide.CirclePlay),
  qqvideoIcon: icon(lucide.MonitorPlay),
  figmaIcon: icon(lucide.PenTool),
  modaoIcon: icon(lucide.LayoutTemplate),
};

/** SVG markup by name, shared by every editor of the page. Read an entry when drawing: a host may have replaced it. */
export const Icons: typeof builtIn & Record<string, string | undefined> = builtIn;

/** "" for a name that the table lacks. */
export function getIcon(name: string): string {
  return Icons[name] ?? "";
}

/** Replaces or adds entries, for the rest of the page's life. Empty values are passed over. */
export function setIcons(icons: Record<string, string | undefined> = {}): void {
  for (const [name, markup] of Object.entries(icons)) {
    if (markup) Icons[name] = markup;
  }
}
