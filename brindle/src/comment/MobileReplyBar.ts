import { createTextBlockData, type DocData } from "../../../commons/index.ts";
import { t } from "../locale/i18n.ts";
import { createButton, createElement } from "../utils/dom.ts";
import { MAX_COMMENT_LENGTH } from "./createCommentContent.ts";
import { MOBILE_COMMENT_CLASS } from "./MOBILE_COMMENT_CLASS.ts";

/** The line at the bottom of the list on a phone, in which the thread on show is answered in plain text. */
export class MobileReplyBar {
  readonly element = createElement("div", [MOBILE_COMMENT_CLASS.REPLY_COMMENT_CONTAINER]);
  private readonly area: HTMLTextAreaElement;
  private readonly sendButton: HTMLButtonElement;

  constructor(onSend: (content: DocData) => void, onEmptied: () => void) {
    const field = createElement("div", ["reply-editor-container"], this.element);
    const label = t("comment.placeholder");
    this.area = createElement("textarea", [MOBILE_COMMENT_CLASS.REPLY_COMMENT_EDITOR], field);
    Object.assign(this.area, { rows: 1, maxLength: MAX_COMMENT_LENGTH, placeholder: label, ariaLabel: label });
    const holder = createElement("div", ["reply-button-container"], this.element);
    this.sendButton = createButton(t("comment.send"), ["reply-comment-button"], holder);
    this.sendButton.disabled = true;

    this.area.oninput = () => {
      this.sendButton.disabled = this.isEmpty;
      if (this.isEmpty) onEmptied();
    };
    this.sendButton.onclick = () => {
      const lines = this.area.value.trim().split("\n");
      onSend({ blocks: lines.map((line) => createTextBlockData(line)), comments: {}, meta: {} });
    };
  }

  get isEmpty(): boolean {
    return this.area.value.trim() === "";
  }

  clear(): void {
    this.area.value = "";
    this.sendButton.disabled = true;
  }
}
