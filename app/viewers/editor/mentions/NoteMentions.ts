import type { EditorCallbacks, SuggestItem } from "../../../../brindle/index.ts";
import { type BoxData, type CommentData, dropLostContainers, enumAllBlocks } from "../../../../commons/index.ts";
import { type KbServices, MessageType } from "../../../../sdk/index.ts";
import { toggleOpenShareModel } from "../../../editorext/toolbarKit/toolbarBuses.ts";
import type { AppStore } from "../../../store/AppStore.ts";
import type { UnsentMention } from "../../../store/localStore.ts";
import { formatText } from "../../../texts/intl.ts";
import { SharePageContent } from "../../../editorext/toolbarKit/SharePageContent.ts";
import { toast } from "../../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../../viewkit/noteKb.ts";
import type { NoteKey } from "../noteUpdates.ts";
import { findMembers, isNameOf } from "./findMembers.ts";
import { COUNTDOWN_SECONDS, type MentionNoticeEntry, MentionNotices } from "./MentionNotices.ts";
import { forgetMentions, keepMentions, sendMentions } from "./unsentMentions.ts";
import "./mentionList.css";

/** The id of the entry that leads to the invitation page. */
const ADD_MEMBER_KEY = "addMemberKey";

interface Member {
  alias: string;
  userId: string;
  userGuid: string;
  pinyin: string;
  mobile?: string;
}

function getMentions({ comments: _, ...content }: CommentData): BoxData[] {
  const mentions: BoxData[] = [];
  enumAllBlocks(dropLostContainers({ ...content, comments: {} }), (_doc, _id, _type, { text = [] }) => {
    for (const { attributes } of text) if (attributes?.type === "mention") mentions.push(attributes as BoxData);
  });
  return mentions;
}

/** Whom "@" offers in a note, and the message that tells them. A personal note has members of its own. */
export class NoteMentions {
  readonly notices = new MentionNotices((boxIds) => void this.send(boxIds));

  readonly callbacks: EditorCallbacks = {
    onGetMentionItems: ({ autoSuggest }, query) => this.getItems(autoSuggest.options(), query),
    onMentionCreateData: (editor, { id, iconUrl, text }) => {
      if (id === ADD_MEMBER_KEY) {
        // Later, since the note first takes back its caret from the list.
        editor.later(() => toggleOpenShareModel(this.note.docGuid, SharePageContent.INVITE));
        return null;
      }
      const alias = this.members.find(({ userId }) => userId === id)?.alias;
      return { iconUrl, text: alias || text, mentionId: id };
    },
    // One in a comment is told of when that is saved.
    onMentionCreated: (editor, data, box) => (editor.isInComment(box) ? undefined : this.handleCreated(data, box)),
    onSendComment: (editor, before) => this.handleComment(editor.getCommentData(before.id), before),
    onReplyComment: (_editor, reply) => this.handleComment(reply),
  };

  /** As they were last read. */
  private members: readonly Member[] = [];
  /** Each opening of the list reads them once, so that its rows keep up with a quick typist. */
  private readonly reads = new WeakMap<object, Promise<void>>();

  constructor(
    private readonly store: AppStore,
    private readonly note: NoteKey,
  ) {}

  /** Invites the mentioned name as a reader, and then counts down to their message. A failure leaves the question. */
  async addMember(entry: MentionNoticeEntry): Promise<void> {
    await this.services.shareApi.createMembers(this.note.docGuid, "r", [entry.content]);
    void toast.success(formatText("success.inviteMembers"));
    this.countDown(entry, entry.content);
  }

  cancel({ id }: MentionNoticeEntry): void {
    forgetMentions([id]);
    this.notices.drop(id);
  }

  /** For when the note is left. */
  async sendPending(): Promise<void> {
    const pending = this.notices.takePending();
    if (pending.length > 0) await this.send(pending);
  }

  private get services(): KbServices {
    return getNoteKbServices(this.store, this.note);
  }

  private get isPersonal(): boolean {
    return this.note.kbGuid === this.store.personalKbGuid;
  }

  /** Without a network the list that was read last will do. */
  private async readMembers(): Promise<void> {
    this.members = await this.fetchMembers().catch(() => this.members);
  }

  private async fetchMembers(): Promise<Member[]> {
    const { kbMemberApi, shareApi } = this.services;
    if (!this.isPersonal) return kbMemberApi.getKbMembers();
    return (await shareApi.getMembers(this.note.docGuid)).map(
      ({ name, memberId, memberGuid = "", pinyin, mobile }) => ({
        alias: name,
        userId: memberId,
        userGuid: memberGuid,
        pinyin,
        mobile,
      }),
    );
  }

  /** `list` stands for one opening of the list. */
  private async getItems(list: { mayBeText?: boolean }, query: string): Promise<SuggestItem[]> {
    const read = this.reads.get(list) ?? this.readMembers();
    this.reads.set(list, read);
    await read;
    const invite = {
      id: ADD_MEMBER_KEY,
      text: formatText("editor.addMember"),
      iconUrl: "",
      data: null,
      className: "add-member",
      // Enter behind a keyword that matches nobody, as in an e-mail address, means a new line.
      aside: true,
    };
    if (this.isPersonal && this.members.length === 0) {
      const text = formatText("editor.noMember");
      return [{ id: "title", text, iconUrl: "", data: null, disabled: true, autoWrap: true }, invite];
    }
    const { userApi } = this.store.requireUser();
    const found = findMembers(this.members, query).map((member) => ({
      id: member.userId,
      text: `${member.alias}(${member.userId})`,
      iconUrl: member.userGuid && userApi.getUserAvatar(member.userGuid),
      data: member,
      aside: list.mayBeText && !isNameOf(member, query),
    }));
    return this.isPersonal ? [...found, invite] : found;
  }

  private handleCreated({ id, text, mentionId }: BoxData, ele: HTMLElement): void {
    const content = typeof text === "string" ? text : "";
    const field = /^\d+$/.test(content) ? "mobile" : "userId";
    const typedMember = this.isPersonal ? this.members.find((member) => member[field] === content) : undefined;
    const memberId = (typeof mentionId === "string" && mentionId) || typedMember?.userId;
    if (memberId) this.countDown({ id, content, ele }, memberId);
    else if (this.isPersonal) this.notices.queue({ id, content, ele, type: "add" });
  }

  private countDown(mention: Pick<MentionNoticeEntry, "id" | "content" | "ele">, memberId: string): void {
    this.keep(MessageType.AT, [{ boxId: mention.id, memberId }], COUNTDOWN_SECONDS);
    this.notices.queue({ ...mention, type: "notice" });
  }

  /** At once, since a card has no room for the countdown. A reply names whom it answers, who may be its writer. */
  private handleComment(saved: CommentData, before?: CommentData): void {
    const { userGuid, userId } = this.store.requireUser().account;
    const known = new Set(before && getMentions(before).map(({ id }) => id));
    const added = getMentions(saved).flatMap(({ id, mentionId }) => {
      const isNew = typeof mentionId === "string" && mentionId && !known.has(id);
      return isNew && mentionId !== userGuid && mentionId !== userId ? { boxId: id, memberId: mentionId } : [];
    });
    if (added.length === 0) return;
    this.keep(MessageType.AT_IN_COMMENT, added);
    void this.send(added.map(({ boxId }) => boxId));
  }

  private keep(messageType: MessageType, mentions: Pick<UnsentMention, "boxId" | "memberId">[], seconds = 0): void {
    const { kbGuid, docGuid } = this.note;
    const { userGuid } = this.store.requireUser().account;
    const dueMs = Date.now() + seconds * 1000;
    keepMentions(mentions.map((mention) => ({ ...mention, userGuid, kbGuid, docGuid, messageType, dueMs })));
  }

  private send(boxIds: readonly string[]): Promise<void> {
    return sendMentions(this.store, boxIds);
  }
}
