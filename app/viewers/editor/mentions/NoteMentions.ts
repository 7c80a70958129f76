import type { EditorCallbacks, SuggestItem } from "../../../../brindle/index.ts";
import type { BoxData } from "../../../../commons/index.ts";
import { type KbServices, MessageType } from "../../../../sdk/index.ts";
import { toggleOpenShareModel } from "../../../editorext/toolbarKit/toolbarBuses.ts";
import type { AppStore } from "../../../store/AppStore.ts";
import { formatText } from "../../../texts/intl.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { SharePageContent } from "../../../editorext/toolbarKit/SharePageContent.ts";
import { fuzzyFilter } from "../../../uikit/inputs/fuzzyFilter.ts";
import { toast } from "../../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../../viewkit/noteKb.ts";
import type { NoteKey } from "../noteUpdates.ts";
import { type MentionNoticeEntry, MentionNotices } from "./MentionNotices.ts";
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

/** By name first, then by its sound, then by user id. */
function findMembers(members: readonly Member[], query: string): readonly Member[] {
  if (!query) return members;
  const fields = ["alias", "pinyin", "userId"] as const;
  return [...new Set(fields.flatMap((field) => fuzzyFilter(members, query, (member) => member[field])))];
}

/** Whom "@" offers in a note, and the message that tells them. A personal note has members of its own. */
export class NoteMentions {
  readonly notices = new MentionNotices((memberIds) => {
    const sending = this.services.docApi.sendMessage(this.note.docGuid, MessageType.AT, memberIds);
    logFailure(sending, "Failed to notify the mentioned members");
  });

  readonly callbacks: EditorCallbacks = {
    onGetMentionItems: ({ autoSuggest }, query) => this.getItems(autoSuggest.options(), query),
    onMentionCreateData: (_editor, { id, iconUrl, text }) => {
      if (id === ADD_MEMBER_KEY) {
        toggleOpenShareModel(this.note.docGuid, SharePageContent.INVITE);
        return null;
      }
      const alias = this.members.find(({ userId }) => userId === id)?.alias;
      return { iconUrl, text: alias || text, mentionId: id };
    },
    onMentionCreated: (editor, data, box) =>
      editor.isInComment(box) ? this.handleCreatedInComment(data) : this.handleCreated(data, box),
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
    this.notices.queue({ ...entry, type: "notice", memberId: entry.content });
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
  private async getItems(list: object, query: string): Promise<SuggestItem[]> {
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
    }));
    return this.isPersonal ? [...found, invite] : found;
  }

  /** At once: a card has no room for the countdown. */
  private handleCreatedInComment({ mentionId }: BoxData): void {
    if (typeof mentionId !== "string" || !mentionId) return;
    const sending = this.services.docApi.sendMessage(this.note.docGuid, MessageType.AT_IN_COMMENT, [mentionId]);
    logFailure(sending, "Failed to notify the mentioned member");
  }

  private handleCreated({ id, text, mentionId }: BoxData, ele: HTMLElement): void {
    const content = typeof text === "string" ? text : "";
    const field = /^\d+$/.test(content) ? "mobile" : "userId";
    const typedMember = this.isPersonal ? this.members.find((member) => member[field] === content) : undefined;
    const memberId = (typeof mentionId === "string" && mentionId) || typedMember?.userId;
    if (memberId) this.notices.queue({ id, content, ele, type: "notice", memberId });
    else if (this.isPersonal) this.notices.queue({ id, content, ele, type: "add" });
  }
}
