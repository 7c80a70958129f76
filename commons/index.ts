// The note as data: its format, walkers and converters, and the one operation type that pages and server share.
// Nothing here touches a page while it loads, so workers and the server can import it.

export { type Language, LANGUAGES, getLanguageKeyByInput, getLanguageNameByInput } from "./code/languages.ts";
export { isGridField } from "./ot/tableStructure.ts";
export { type CellPosition, type GridCell, CellRow, CellGrid } from "./doc/CellGrid.ts";
export { claimsTooManyCells } from "./doc/claimsTooManyCells.ts";
export { type IdGrid, type TableFields, mergeTables, transpose, withGrid } from "./doc/mergeTables.ts";
export {
  type TextAttributes,
  type TextOp,
  type TextChangeOp,
  type BoxData,
  type BlockAlign,
  type BlockLock,
  type BlockFields,
  type DocBlock,
  type ListBlockFields,
  type CodeBlockFields,
  type TableBlockFields,
  type EmbedData,
  type ImageEmbedData,
  type MediaEmbedData,
  type EmbedBlockFields,
  type ListDocBlock,
  type CodeDocBlock,
  type TableDocBlock,
  type EmbedDocBlock,
  type DocMeta,
  type DocData,
  type CommentData,
  ROOT_CONTAINER,
  isContainerKey,
  getContainerBlocks,
  isListDocBlock,
  isCodeDocBlock,
  isTableDocBlock,
  isEmbedDocBlock,
  isPlaceholder,
} from "./doc/DocData.ts";
export {
  createTextBlockData,
  createEmptyDoc,
  createEmptyDocWithTitle,
  createDocFromTemplate,
} from "./doc/createDoc.ts";
export { getDocTextLength, isEmptyTextBlock, isEmptyDoc, isEmptyDocForAddingTemplate } from "./doc/docChecks.ts";
export { genId } from "./doc/genId.ts";
export { isNestedDeeply } from "./doc/isNestedDeeply.ts";
export { isSoundDocument } from "./doc/isSoundDocument.ts";
export { getListNumber, resetListStart } from "./doc/listNumbers.ts";
export {
  type BlockVisitor,
  type DocVisitor,
  parseBlocks,
  parseDoc,
  parseComplexBlock,
  parseTable,
  parseAllText,
  enumAllBlocks,
  dropLostContainers,
} from "./doc/parseDoc.ts";
export { blocksInOrder, threadsOfBlock, withLaterDiscussions } from "./doc/commentThreads.ts";
export { removeComments } from "./doc/removeComments.ts";
export { repairDocument } from "./doc/repairDocument.ts";
export {
  type ResourceUrlBuilder,
  getAllResources,
  renameSources,
  changeResourceIdToUrl,
  removeResources,
} from "./doc/resources.ts";
export { takesContent } from "./ot/takesContent.ts";
export { withoutAdditions } from "./ot/withoutAdditions.ts";
export { amendOp } from "./ot/amendOp.ts";
export { diffDocs } from "./ot/diffDocs.ts";
export { followPlace } from "./ot/followPlace.ts";
export { followTexts } from "./ot/followTexts.ts";
export { followOffset, mergeSource } from "./ot/mergedSources.ts";
export { ENCRYPT_TEXT, findOverruledTexts, keepPasswords } from "./ot/encryptedTexts.ts";
export { carryDiscussions } from "./ot/keepDiscussions.ts";
export { invertOp, invertText, readInserted } from "./ot/invertOp.ts";
export { type LetterPlace, traceLetter } from "./ot/letterPlace.ts";
export { takeBack } from "./ot/takeBack.ts";
export { MAX_FRAME_BYTES } from "./ot/maxFrameBytes.ts";
export { MOST_FOLLOWED_EDITS } from "./ot/mostFollowedEdits.ts";
export { type DocOp, DocType, composeOps, MERGE_RULES } from "./ot/DocType.ts";
export { type RichTextValue, type TextRange, RichTextType } from "./ot/RichTextType.ts";
export {
  insertBlockOp,
  insertBlocksOp,
  convertBlockOp,
  deleteBlockOp,
  deleteBlocksOp,
  replaceBlockOp,
  editTextOp,
  insertContainerOp,
  insertContainersOp,
  updateBlockOp,
} from "./ot/blockOps.ts";
export { assert, addAssertionFailureListener, removeAssertionFailureListener } from "./support/assert.ts";
export { cutIntoPages } from "./support/cutIntoPages.ts";
export { toBase64URL, fromBase64ToUint8Array, fromBase64 } from "./support/base64.ts";
export { htmlDecode } from "./support/htmlDecode.ts";
export { boxToText, getGapBefore } from "./text/boxToText.ts";
export {
  type PlainTextOptions,
  docData2Text,
  blocks2Text,
  getDocTitle,
  docData2TextWithoutTitle,
  text2doc,
} from "./text/plainText.ts";
export {
  FILL_CHAR,
  MARKDOWN_SAFE_SPACE,
  createRichText,
  isRichDocument,
  toPlainText,
  replaceLeadSpaceToMarkdownSafeSpace,
  replaceMarkdownSafeSpaceToSpace,
  mergeOps,
  removeLastBr,
} from "./text/richText.ts";
export { CLIPBOARD_DOC_TYPE, createEnvelopePrefix, getDocFromHtml } from "./clipboard/envelope.ts";
export { parseForeignDoc } from "./clipboard/parseForeignDoc.ts";
export { imageKey, md5Hex } from "./doc/imageKey.ts";
export { fingerprintOf } from "./doc/fingerprintOf.ts";
export { BACKGROUNDS, TEXT_COLORS } from "./docx/colors.ts";
export type { BackgroundImageOptions, DocxExportOptions } from "./docx/DocxExportOptions.ts";
export type { DocxWriter } from "./docx/main.ts";
export { fragmentToHtml, htmlToFragment } from "./html/fragments.ts";
export { html2Doc, markdown2Doc } from "./html/html2Doc.ts";
export { isOfficeHtml, officeHtml2Doc } from "./html/officeHtml2Doc.ts";
export { gatherLists } from "./html/pageLists.ts";
export type { OfficeOptions } from "./html/officeParagraph.ts";
export { FrontMatter } from "./markdown/FrontMatter.ts";
export { type MarkdownOptions, doc2markdown, tableBlockDataToMarkdown } from "./markdown/doc2markdown.ts";
export { escapeMarkdownText, writeImage } from "./markdown/markdownSyntax.ts";
export { type HtmlTools, type MarkdownImportOptions, readMarkdown } from "./markdown/readMarkdown.ts";
export { richTextToMarkdown } from "./markdown/richTextToMarkdown.ts";
