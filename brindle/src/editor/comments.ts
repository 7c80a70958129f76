// Threads of comments: their records in the document, their marks in the blocks, and the panel that shows them.
// None of this is an undo step. Taking back one's typing must not hide a thread that others may have answered.
import { uniq } from "es-toolkit";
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
import { getCommentText } from "../comment/commentContent.ts";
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

/** `homeId` names the block that the comment belongs to should its mark be gone when it is sent. */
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
  ensureAnchor(editor, getCommentData(editor, id));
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

function requireOwn(editor: Editor, id: string, known?: CommentData): CommentData {
  const comment = known ?? getCommentData(editor, id);
  if (comment.userId !== editor.auth.userId) throw new AccessDeniedError();
  return comment;
}

/** Others may have deleted what a comment is about while it was being written. It then belongs to the block. */
function ensureAnchor(editor: Editor, { groupId, meta }: CommentData): void {
  if (getAllCommentTarget(editor, groupId).length > 0) return;
  const home = typeof meta?.blockId === "string" ? editor.getBlockById(meta.blockId) : null;
  const block = home ?? getFirstBlock(editor.rootContainer());
  markBlock(block, groupId);
  storeBlockComments(editor, block);
}

/** @param known The comment as its writer saw it. Another may have gone back to a version that lacks it since. */
export function updateCommentText(editor: Editor, id: string, content: DocData, known?: CommentData): void {
  const before = requireOwn(editor, id, findComment(editor, id) ?? known);
  const isFirstText = before.groupId === id && getCommentText(before) === "" && content.blocks.length > 0;
  const { groupId, userId, displayName, avatarUrl, abstract, meta = {} } = before;
  const record = { ...content, comments: {}, meta };
  const doc = getOpenDoc(editor);
  if (findComment(editor, id)) send(doc.updateComment(id, record));
  else send(doc.createComment(id, groupId, userId, displayName, avatarUrl, record, abstract));
  ensureAnchor(editor, before);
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

/** Brings the panel in line with the document. A note gets its panel with its first comment. */
export function updateCommentsCore(editor: Editor): void {
  if (editor.isChildEditor() || editor.options.hideComments || !editor.loaded) return;
  if (Object.keys(editor.data().comments ?? {}).length > 0) editor.commentsContainer ??= new CommentsContainer(editor);
  editor.commentsContainer?.update(getComments(editor));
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
