// Threads of comments: their records in the document, their marks in the blocks, and the panel that shows them.
// None of this is an undo step. Taking back one's typing must not hide a thread that others may have answered.
import { omit, uniq } from "es-toolkit";
import { assert, type CommentData, createTextBlockData, type DocData, genId } from "../../../commons/index.ts";
import { getCommentInfo, removeComment, storeBlockComments } from "../blocks/blockComments.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { addBlockComment as markBlock } from "../blocks/blockFields.ts";
import { getBlockAbstract, notify } from "../blocks/blockHooks.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { toText } from "../blocks/blockText.ts";
import { getFirstBlock, getParentBlock } from "../blocks/container/navigation.ts";
import { updateBlockText } from "../blocks/updateBlock.ts";
import { getAllCommentTarget } from "../comment/anchors.ts";
import { COMMENT_CLASS } from "../comment/COMMENT_CLASS.ts";
import { getCommentContent, getCommentText } from "../comment/commentContent.ts";
import { CommentsContainer } from "../comment/CommentsContainer.ts";
import { AccessDeniedError, NotSupportError } from "../interface/errors.ts";
import { RichTextOperations } from "../text/RichTextOperations.ts";
import type { Editor } from "./Editor.ts";
import { getOpenDoc } from "./storedBlocks.ts";
import { send } from "./submit.ts";

const MAX_ABSTRACT_LENGTH = 50;
/** A menu that has started the comment closes first, and gives the focus back to the note. */
const EDIT_DELAY_MS = 100;

export function checkCommentable(editor: Editor): void {
  if (editor.isChildEditor()) throw new NotSupportError();
  if (!editor.isCommentable()) throw new AccessDeniedError();
}

/** One list for each thread that has an anchor, in the order of the note. */
export function getComments(editor: Editor): CommentData[][] {
  return editor.doc?.getComments() ?? [];
}

export function getGroupComments(editor: Editor, groupId: string): CommentData[] {
  return editor.options.hideComments ? [] : (editor.doc?.getGroupComments(groupId) ?? []);
}

function findComment(editor: Editor, id: string): CommentData | undefined {
  return editor.doc?.data().comments?.[id];
}

export function getCommentData(editor: Editor, id: string): CommentData {
  const comment = findComment(editor, id);
  assert(comment, `no comment ${id}`);
  return comment;
}

export function isInComment(element: Element): boolean {
  return element.closest(`.${COMMENT_CLASS.ROOT}, .${COMMENT_CLASS.MOBILE_ROOT}`) !== null;
}

function getAnchorBlocks(editor: Editor, groupId: string): HTMLElement[] {
  return uniq(getAllCommentTarget(editor, groupId).flatMap((anchor) => getParentBlock(anchor) ?? []));
}

/** `homeId` names the block that the comment returns to should it lose its mark: see `restoreLostAnchors`. */
function store(
  editor: Editor,
  groupId: string | null,
  content: DocData | null,
  abstract: string | null,
  homeId?: string,
): string {
  checkCommentable(editor);
  const id = genId();
  const { userId, displayName, avatarUrl = "" } = editor.auth;
  const blocks = content?.blocks.length ? content.blocks : [createTextBlockData()];
  const record = { ...content, blocks, comments: {}, meta: homeId ? { blockId: homeId } : {} };
  const quote = Array.from(abstract ?? "")
    .slice(0, MAX_ABSTRACT_LENGTH)
    .join("");
  send(getOpenDoc(editor).createComment(id, groupId ?? id, userId, displayName, avatarUrl, record, quote));
  editor.onDirty();
  return id;
}

/** Without a group id it begins a thread, which shows once it has an anchor. */
export function createComment(
  editor: Editor,
  groupId: string | null,
  answeredId: string | null,
  content: DocData | null,
  abstract: string | null,
): string {
  if (!groupId) return store(editor, null, content, abstract, content?.meta?.blockId);
  assert(answeredId, "a reply needs the comment that it answers");
  const id = store(editor, groupId, content, abstract, content?.meta?.blockId);
  updateCommentsCore(editor);
  // Its author may have deleted it while the reply was being written.
  const answered = findComment(editor, answeredId);
  const reply = getCommentText(getCommentData(editor, id));
  if (answered) editor.callbacks.onCommentReplied?.(editor, answered.userId, getCommentText(answered), reply);
  return id;
}

export function addBlockComment(editor: Editor, block: HTMLElement, text?: string): string {
  const content = text ? { blocks: [createTextBlockData(text)], comments: {} } : null;
  const id = store(editor, null, content, getBlockAbstract(block), getBlockId(block));
  addCommentToBlock(editor, block, id);
  return id;
}

export function addCommentToBlock(
  editor: Editor,
  block: HTMLElement,
  groupId: string,
  { noEditComment = false } = {},
): void {
  assert(getOpenDoc(editor).getGroupComments(groupId).length > 0, `no comment ${groupId}`);
  markBlock(block, groupId);
  storeBlockComments(editor, block);
  // Text typed into an empty line has no element yet that could be underlined.
  if (isTextTypeBlock(block)) updateBlockText(block, new RichTextOperations());
  // A selection of many blocks comes here once for each.
  if (noEditComment) return editor.updateCommentsSoon();
  updateCommentsCore(editor);
  editor.later(() => editComment(editor, groupId), EDIT_DELAY_MS);
}

export function commentImage(editor: Editor, block: HTMLElement, image: HTMLElement): string {
  assert(block.contains(image), "the picture is not in the block");
  const commentId = store(editor, null, null, getBlockAbstract(block), getBlockId(block));
  notify(block, "comment", { image, commentId });
  updateCommentsCore(editor);
  editor.later(() => editComment(editor, commentId), EDIT_DELAY_MS);
  return commentId;
}

/** Opens the first comment of a thread for writing, unless it has gone in the meantime. */
export function editComment(editor: Editor, id: string): void {
  const comment = findComment(editor, id);
  if (!comment) return;
  assert(comment.groupId === id, "only the first comment of a thread can be opened");
  updateCommentsCore(editor);
  editor.textToolbar.hide(true);
  editor.commentsContainer?.editComment(id, id);
}

function requireOwn(editor: Editor, id: string): CommentData {
  const comment = getCommentData(editor, id);
  if (comment.userId !== editor.auth.userId) throw new AccessDeniedError();
  return comment;
}

/** A comment on words goes with them; only one on a block can lose its place by mistake. */
function getSettledMeta(editor: Editor, { groupId, meta }: CommentData): Record<string, unknown> {
  const blocks = getAnchorBlocks(editor, groupId);
  const isOnText = blocks.some((block) => isTextTypeBlock(block) && getCommentInfo(block, groupId).length > 0);
  return isOnText || blocks.length === 0 ? {} : omit(meta ?? {}, ["isNew"]);
}

function settleComment(editor: Editor, comment: CommentData): void {
  const content = { ...getCommentContent(comment), meta: getSettledMeta(editor, comment) };
  send(getOpenDoc(editor).updateComment(comment.id, content));
}

/** Sent by this user, and as far as this page knows not seen by anybody else yet. */
function findNewComments(editor: Editor): CommentData[] {
  const comments = Object.values(editor.doc?.data().comments ?? {});
  return comments.filter(({ userId, meta }) => meta?.isNew === true && userId === editor.auth.userId);
}

/** Call when the service has everything: from now on, whoever deletes what a comment is about means the comment too. */
export function settleNewComments(editor: Editor): void {
  if (editor.isCommentable()) for (const comment of findNewComments(editor)) settleComment(editor, comment);
}

/**
 * Runs work that brings others' edits onto the page. They may have deleted the words of a comment that they could not
 * know of, as when it was written offline. It then belongs to the block.
 */
export function keepingNewComments(editor: Editor, work: () => void): void {
  const isAnchored = ({ groupId }: CommentData) => getAllCommentTarget(editor, groupId).length > 0;
  const anchored = findNewComments(editor).filter(isAnchored);
  work();
  for (const comment of anchored) if (!isAnchored(comment)) anchorAtHome(editor, comment);
}

function anchorAtHome(editor: Editor, { groupId, meta }: CommentData): void {
  const home = typeof meta?.blockId === "string" ? editor.getBlockById(meta.blockId) : null;
  const block = home ?? getFirstBlock(editor.rootContainer());
  markBlock(block, groupId);
  storeBlockComments(editor, block);
}

export function updateCommentText(editor: Editor, id: string, content: DocData): void {
  const before = requireOwn(editor, id);
  const isFirstText = before.groupId === id && getCommentText(before) === "" && content.blocks.length > 0;
  const isNew = !editor.isLocal() && (isFirstText || before.meta?.isNew === true);
  const meta = isNew ? { ...before.meta, isNew } : getSettledMeta(editor, before);
  send(getOpenDoc(editor).updateComment(id, { ...content, comments: {}, meta }));
  // Others may have deleted what it is about while it was being written.
  if (isFirstText && getAnchorBlocks(editor, id).length === 0) anchorAtHome(editor, before);
  editor.onDirty();
  updateCommentsCore(editor);

  const blocks = isFirstText ? getAnchorBlocks(editor, id) : [];
  if (!blocks[0]) return;
  const commented = blocks.flatMap((block) => {
    const ranges = isTextTypeBlock(block) ? getCommentInfo(block, id) : [];
    return ranges.length > 0 ? ranges.map(({ start, end }) => toText(block, start, end)) : getBlockAbstract(block);
  });
  const text = getCommentText(getCommentData(editor, id));
  editor.callbacks.onCommentInserted?.(editor, id, commented.join(""), text, blocks[0]);
}

/** The last comment of a thread takes the marks along. @throws AccessDeniedError for another user's comment. */
export function deleteComment(editor: Editor, id: string): void {
  const { groupId } = requireOwn(editor, id);
  const doc = getOpenDoc(editor);
  const blocks = getAnchorBlocks(editor, groupId);
  const takesReplies = editor.options.deleteChildComments && id === groupId;
  for (const comment of doc.getGroupComments(groupId)) {
    if (takesReplies || comment.id === id) send(doc.deleteComment(comment.id));
  }
  if (doc.getGroupComments(groupId).length === 0) for (const block of blocks) removeComment(editor, block, groupId);
  editor.onDirty();
  updateCommentsCore(editor);
}

/**
 * A mark can be lost with nobody meaning it: of two lists of threads written to one block at once only one stays, and
 * a thread is unmarked by whoever deletes what they take for its last comment. The author puts the mark back.
 */
function restoreLostAnchors(editor: Editor, threads: CommentData[][], isOpening: boolean): boolean {
  if (!editor.isCommentable() || editor.missedRemoteOps || editor.isLockedForComposition()) return false;
  const anchored = new Set(threads.map(([first]) => first?.groupId));
  const count = anchored.size;
  for (const comment of Object.values(editor.data().comments)) {
    const { id, groupId, userId, meta } = comment;
    if (anchored.has(groupId) || userId !== editor.auth.userId) continue;
    // In an open note only the author can have deleted what a new comment is about.
    if (meta?.isNew && !isOpening) {
      settleComment(editor, comment);
      continue;
    }
    const isOldest = id === groupId || !findComment(editor, groupId);
    const hasHome = typeof meta?.blockId === "string" && editor.getBlockById(meta.blockId) !== null;
    if (!isOldest || !(hasHome || meta?.isNew)) continue;
    anchorAtHome(editor, comment);
    anchored.add(groupId);
  }
  return anchored.size > count;
}

/** Brings the panel in line with the document. A note gets its panel with its first comment. */
export function updateCommentsCore(editor: Editor): void {
  if (editor.isChildEditor() || editor.options.hideComments || !editor.loaded) return;
  const hasComments = Object.keys(editor.data().comments ?? {}).length > 0;
  const isOpening = !editor.commentsContainer;
  if (hasComments) editor.commentsContainer ??= new CommentsContainer(editor);
  const threads = getComments(editor);
  const isRestored = hasComments && restoreLostAnchors(editor, threads, isOpening);
  editor.commentsContainer?.update(isRestored ? getComments(editor) : threads);
}

/** Follows every edit, so it does nothing at all in a note that has had no comment. */
export function updateComments(editor: Editor): void {
  if (editor.commentsContainer) editor.updateCommentsAfterPause();
}

export function refreshComments(editor: Editor, { refreshNow = false } = {}): void {
  if (refreshNow) updateCommentsCore(editor);
  else updateComments(editor);
}

export function setCommentsVisible({ commentsContainer }: Editor, visible: boolean): void {
  if (visible) commentsContainer?.handleShow();
  else commentsContainer?.handleHide();
}
