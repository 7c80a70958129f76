// Small tools that every other folder may use: disposal, events, locks, logging, file names, media types.
// Nothing here knows about notes, accounts or the editor.
export { base64ToBytes, bytesToBase64 } from "./base64.ts";
export { commandKeyOf } from "./commandKeyOf.ts";
export { createPasteEvent } from "./createPasteEvent.ts";
export { decodeEscapes } from "./decodeEscapes.ts";
export { delay } from "./delay.ts";
export { Emitter } from "./Emitter.ts";
export { ExportProgressCode } from "./ExportProgressCode.ts";
export { findExtraMarks, withoutExtraMarks } from "./extraMarks.ts";
export { fetchScript } from "./fetchScript.ts";
export {
  convertToValidFilename,
  cutFileName,
  extractFileExtWithoutDot,
  extractFileName,
  extractFilePathWithSlash,
  extractFileTitle,
  getFileExt,
  isDocumentFile,
  getFileNameFromUrl,
  numberFileName,
  pathJoin,
} from "./fileNames.ts";
export { findMatches, type TextSpan } from "./findMatches.ts";
export { followGap } from "./followGap.ts";
export { guidOf } from "./guidOf.ts";
export { isAndroid } from "./isAndroid.ts";
export { isIos } from "./isIos.ts";
export { Locker } from "./Locker.ts";
export { LockManager } from "./LockManager.ts";
export { LARGE_BODY_MARK } from "./largeBody.ts";
export { keepLastTheme, readLastTheme } from "./lastTheme.ts";
export { KEY_OPEN_DESKTOP_ALWAYS } from "./layoutChoice.ts";
export { ACTIVITY_CHANNEL, ACTIVITY_EVENTS, KEY_APP_LOCKED, reportActivity } from "./lockSignals.ts";
export { logDb } from "./LogDb.ts";
export { type LogFields, Logger } from "./Logger.ts";
export { formatLogLine, LogLevel, type LogLevelName, type LogRecord } from "./LogRecord.ts";
export { getMarkdownFromHtml, isLiteNote, markdownToHtml } from "./markdownPage.ts";
export { matchItems } from "./matchItems.ts";
export { type Language, matchLanguage } from "./matchLanguage.ts";
export { contentTypeOf, extensionOf, isUndrawnPicture, mediaTypeOf } from "./mediaTypes.ts";
export { newGuid, toGuid } from "./newGuid.ts";
export { openSealedPage } from "./openSealedPage.ts";
export { type Disposer, Owner } from "./Owner.ts";
export { readDistinctKeys } from "./readDistinctKeys.ts";
export { refuseDrop } from "./refuseDrop.ts";
export { refuseStrayPaste } from "./refuseStrayPaste.ts";
export { rsaDecrypt, rsaEncrypt, rsaGenerate, type RsaKey } from "./rsa.ts";
export { servedType } from "./servedType.ts";
export { isDrawable, LOST_ID, withoutReferences } from "./svg/drawable.ts";
export { isDrawableBlob, isDrawableFile, toDrawableAddress } from "./svg/drawablePictures.ts";
export { toErrorMessage } from "./toErrorMessage.ts";
export { UNSPACED_SCRIPTS } from "./unspacedScripts.ts";
