import {
  assert,
  createEmptyDoc,
  createEmptyDocWithTitle,
  diffDocs,
  invertOp,
  type DocBlock,
  type DocData,
  repairDocument,
} from "../../../commons/index.ts";
import { isHeadingBlock } from "../blocks/blockFields.ts";
import { tryRestoreCaretPos } from "../blocks/container/caretPos.ts";
import { getAllBlocks, getBlockCount, getFirstBlock, layOutGradually } from "../blocks/container/navigation.ts";
import { loadBlocks } from "../blocks/container/pageEdits.ts";
import { collapseHeadingBlock, isCollapsed } from "../blocks/HeadingBlock.ts";
import { errorWithCode, toError } from "../interface/errors.ts";
import type { DocContainer } from "../ot/DocContainer.ts";
import { getCaretPlace, keepPlace, restoreCaretPlace } from "./caretPlace.ts";
import type { Editor } from "./Editor.ts";
import { clearPage } from "./lifecycle.ts";
import { setEditor } from "./registry.ts";
import { openRemoteDocument } from "./remote/connection.ts";
import { ignoresOthers } from "./remote/Presence.ts";
import { autoShowHideTemplates } from "./templates/selectTemplate.ts";

/** A quick load shows no ring at all. */
const LOADER_DELAY_MS = 800;

function getLocalData({ options }: Editor): DocData {
  const data = options.initLocalData;
  assert(!data?.blocks || Array.isArray(data.blocks), "the blocks of a document must be a list");
  if (data?.blocks?.length) return data;
  return options.titleInEditor ? createEmptyDocWithTitle(options.initTitle) : { ...createEmptyDoc(), meta: {} };
}

async function openDocument(editor: Editor): Promise<DocContainer> {
  const { otClient: client } = editor;
  if (!editor.isLocal()) return openRemoteDocument(editor);
  if (editor.options.localNeedAuth && !editor.isChildEditor()) await client.authOnly();
  return client.createLocalDocContainer(getLocalData(editor));
}

async function repair(editor: Editor, doc: DocContainer): Promise<void> {
  const repaired = repairDocument(doc.data());
  if (repaired === doc.data()) return;
  await editor.otClient.recreateDoc(repaired);
  editor.callbacks.onError?.(editor, errorWithCode("document repaired", "DocumentRepaired"));
}

function subscribe(doc: DocContainer): Promise<void> {
  return new Promise((resolve, reject) => {
    doc.subscribe((error) => {
      if (!error) return resolve();
      console.error(`failed to load document: ${error.message}`, error);
      reject(error);
    });
  });
}

function hideLoader({ loader }: Editor): void {
  if (loader.style.display === "none") return;
  loader.style.display = "none";
  // In a hidden tab the browser works out no styles, so the ring would turn on and cost every frame.
  for (const animation of loader.getAnimations()) animation.cancel();
}

/** Ends without a word when the editor is destroyed or reloaded while it waits. */
export async function loadDocument(editor: Editor): Promise<void> {
  assert(!editor.doc && !editor.currentLoad, "doc has opened");
  const load = (editor.currentLoad = Symbol());
  const isOvertaken = () => editor.currentLoad !== load;
  editor.undoState.reset();
  hideLoader(editor);
  const showLoader = () => !isOvertaken() && !editor.options.initLocalDataOps && (editor.loader.style.display = "");
  const cancelLoader = editor.later(showLoader, LOADER_DELAY_MS);

  try {
    const doc = await openDocument(editor);
    if (isOvertaken()) return;
    editor.doc = doc;
    await repair(editor, doc);
    if (!isOvertaken()) await subscribe(doc);
    if (isOvertaken()) return;
    editor.rootElement.classList.toggle("line-number", Boolean(editor.options.lineNumber));
    renderDocument(editor, { opening: true });
    listenToDocument(editor, doc);
  } catch (error) {
    if (isOvertaken()) return;
    throw error;
  } finally {
    cancelLoader();
    if (!isOvertaken()) hideLoader(editor);
  }

  editor.loaded = true;
  editor.setReadOnly(editor.auth.permission !== "w" || editor.readonly || editor.isWriteForbidden);
  editor.updateCommentsCore();
  const { initLocalDataOps: ops, playOps: play, playOpsSpeed: speed } = editor.options;
  if (ops) editor.showOps(ops, { play, speed }).catch(console.error);
  editor.callbacks.onLoad?.(editor, editor.data());
}

function renderDocument(editor: Editor, { opening = false } = {}): void {
  const root = editor.rootContainer();
  const { blocks } = editor.data();
  loadBlocks(editor, root, blocks);
  // Neither is needed for the first picture.
  const finish = () =>
    editor.later(() => {
      processHeadingBlocks(editor);
      editor.updateToc();
    });
  // A note that is drawn anew keeps its scroll position, and a fold may reach to its end: both need every height.
  if (opening && !blocks.some((block) => block?.headingCollapsed)) layOutGradually(root, finish);
  else finish();
  root.style.display = "";
  markTitleBlock(editor);
  editor.adjustTextInputSize();
  editor.missedRemoteOps = false;
  editor.presence.showOnPage();
}

export function markTitleBlock(editor: Editor): void {
  const root = editor.rootContainer();
  const first = getBlockCount(root) > 0 ? getFirstBlock(root) : null;
  if (first && editor.isTitleBlock(first)) first.classList.add("title-block");
}

/** Hides the sections of the headings that are stored as folded, inner ones first. */
export function processHeadingBlocks(editor: Editor): void {
  for (const block of getAllBlocks(editor.rootContainer()).toReversed()) {
    if (isHeadingBlock(block) && isCollapsed(block)) collapseHeadingBlock(block, false);
  }
}

function listenToDocument(editor: Editor, doc: DocContainer): void {
  const whileOpen =
    <Args extends unknown[]>(listener: (...args: Args) => void) =>
    (...args: Args) => {
      if (editor.doc === doc) listener(...args);
    };
  doc.onLocalDataUpdated(whileOpen((update) => editor.callbacks.onLocalDataUpdated?.(editor, update)));
  doc.onCreatedOnlineDoc(whileOpen(() => editor.callbacks.onCreatedOnlineDoc?.(editor)));
  doc.onNothingPending(whileOpen(() => editor.onClean()));
  const { undoState } = editor;
  let known = doc.data();
  const readBefore = () => {
    const before = known;
    known = doc.data();
    return before;
  };
  doc.onOp(
    whileOpen((op, isOwn) => {
      const before = readBefore();
      if (!isOwn && undoState.hasActions()) undoState.onForeignChange({ op, inverse: invertOp(op, before) });
      if (isOwn) editor.presence.caretLayer.updateRemoteCaret();
      else if (ignoresOthers(editor)) editor.missedRemoteOps = true;
      else editor.updateDocumentByRemoteOps(op, false, before);
    }),
  );
  doc.onDelete(whileOpen(() => clearPage(editor)));
  doc.onCreate(
    whileOpen(() => {
      const before = readBefore();
      if (undoState.hasActions())
        undoState.onForeignChange({ op: diffDocs(before, known), inverse: diffDocs(known, before) });
      renderRecreatedDocument(editor);
    }),
  );
}

/** The service has replaced the whole document, as when somebody goes back to a version. */
function renderRecreatedDocument(editor: Editor): void {
  redrawDocument(editor);
  const { revertedBy } = editor.meta();
  editor.callbacks.onRevertVersion?.(editor, revertedBy);
  // The host takes title and abstract from what its user edits, and this is such an edit.
  if (revertedBy?.userId !== editor.auth.userId) return;
  editor.callbacks.onTitleChanged?.(editor, editor.docId(), editor.titleFromEditor());
  editor.callbacks.onStatusChanged?.(editor, true);
  if (!editor.dirty) editor.callbacks.onStatusChanged?.(editor, false);
}

/** Draws all blocks anew from the document, and keeps the selection where it can. */
export function redrawDocument(editor: Editor): void {
  const goBack = editor.hasFocus() ? keepPlace(editor) : undefined;
  editor.loaded = false;
  clearPage(editor);
  renderDocument(editor);
  editor.loaded = true;
  goBack?.();
  editor.updateCommentsCore();
  editor.updateCommandStatus();
  autoShowHideTemplates(editor);
}

export function reportLoadFailure(editor: Editor, error: unknown): void {
  if (!editor.isValid()) return;
  editor.setReadOnly(true);
  if (editor.callbacks.onError) editor.callbacks.onError(editor, toError(error));
  else console.error(error);
}

/** Opens the document anew and keeps the caret. A failure goes to the host's `onError`. */
export async function reload(editor: Editor): Promise<void> {
  if (!editor.isValid()) return;
  const caretPos = editor.hasFocus() ? editor.getCaretPos() : null;
  const caretPlace = caretPos && getCaretPlace(editor);
  editor.resetContent(false);
  setEditor(editor.editorElement, editor);
  try {
    await loadDocument(editor);
  } catch (error) {
    reportLoadFailure(editor, error);
    return;
  }
  if (!caretPos || !editor.loaded) return;
  if (!tryRestoreCaretPos(editor, caretPos) && caretPlace) restoreCaretPlace(editor, caretPlace);
  editor.fixSelection({ autoScroll: true });
}

export function loadLocalData(editor: Editor, data: DocData): Promise<void> {
  assert(editor.isLocal() && editor.doc, "only a local editor with an open document takes new data");
  editor.options.initLocalData = data;
  return reload(editor);
}

/** Shows what somebody else has made of a local document. Caret and undo go on, as with others' edits of a shared one. */
export function takeInLocalData(editor: Editor, data: DocData): void {
  const present = editor.data();
  const op = diffDocs(present, data);
  if (!op) return;
  editor.undoState.onForeignChange({ op, inverse: invertOp(op, present) });
  editor.applyOps(op);
  editor.updateDocumentByRemoteOps(op, false, present);
}

export function loadLocalBlocks(editor: Editor, blocks: DocBlock[]): Promise<void> {
  const old = editor.data();
  return loadLocalData(editor, { ...old, blocks, meta: old.meta ?? {}, comments: old.comments ?? {} });
}
