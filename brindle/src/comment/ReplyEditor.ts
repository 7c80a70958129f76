import { type CommentData, createTextBlockData, type DocData, type TextOp } from "../../../commons/index.ts";
import { boxDataToRichTextOp, createBoxData } from "../blocks/box/boxData.ts";
import { getParentBlock } from "../blocks/container/navigation.ts";
import type { Editor } from "../editor/Editor.ts";
import { BOX_TYPE } from "../interface/enums.ts";
import { createElement } from "../utils/dom.ts";
import { getAllCommentTarget } from "./anchors.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import { isEmptyComment } from "./commentContent.ts";
import { CommentField } from "./CommentField.ts";

function getCommentMentionData(editor: Editor, { userId, displayName, avatarUrl }: CommentData): TextOp {
  const fields = editor.callbacks.onCreateReplyCommentMention?.(editor, userId, displayName, avatarUrl) ?? {
    iconUrl: editor.getUserAvatarUrl(avatarUrl, userId),
    text: displayName,
    mentionId: userId,
  };
  return boxDataToRichTextOp(createBoxData(BOX_TYPE.MENTION, null, fields));
}

/** `blockId` is where the thread was when the reply was begun. */
export function sendReply(editor: Editor, answered: CommentData, content: DocData, blockId: string | undefined): void {
  const id = editor.createComment(answered.groupId, answered.id, { ...content, meta: { blockId } }, answered.abstract);
  editor.callbacks.onReplyComment?.(editor, editor.getCommentData(id), content.blocks);
}

/** The field at the end of a card in which an answer is written. */
export class ReplyEditor {
  private readonly element: HTMLElement;
  private readonly field: CommentField;
  /** Where the thread is now. It may have been deleted by the time that the reply is sent. */
  private readonly blockId: string | undefined;

  constructor(
    private readonly editor: Editor,
    card: HTMLElement,
    readonly answered: CommentData,
    private readonly handlers: { onResize(): void; onClose(): void },
  ) {
    this.element = createElement("div", [COMMENT_CLASS.REPLY_EDITOR], card);
    this.element.dataset.replyCommentId = answered.id;
    this.blockId = getParentBlock(getAllCommentTarget(editor, answered.groupId)[0])?.id;
    this.field = new CommentField(editor, this.element, true, {
      onSend: (content) => this.send(content),
      onCancel: () => this.cancel(),
      onLeftEmpty: () => this.cancel(),
      onResize: () => handlers.onResize(),
    });
  }

  get content(): DocData | null {
    return this.field.content;
  }

  get hasDraft(): boolean {
    return !this.field.isEmpty;
  }

  /** Takes the caret, and puts a mention of that comment's author before what is written so far. */
  open(mentioned: CommentData | null): void {
    const content = this.field.content ?? { blocks: [createTextBlockData()], comments: {}, meta: {} };
    const [first, ...rest] = content.blocks;
    const mention = mentioned ? [getCommentMentionData(this.editor, mentioned)] : [];
    const blocks = first?.text ? [{ ...first, text: [...mention, ...first.text] }, ...rest] : content.blocks;
    this.field.show({ ...content, blocks }, true);
  }

  /** Shows what was typed before the note was last left. */
  resume(content: DocData): void {
    this.field.show(content, true, { takesFocus: false });
  }

  destroy(): void {
    this.field.destroy();
    this.element.remove();
  }

  private cancel(): void {
    this.handlers.onClose();
    this.editor.callbacks.onCancelComment?.(this.editor);
  }

  private send(content: DocData): void {
    if (!isEmptyComment(content)) sendReply(this.editor, this.answered, content, this.blockId);
    this.handlers.onClose();
  }
}
