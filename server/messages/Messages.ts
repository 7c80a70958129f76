import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import { toLine } from "../http/fields.ts";
import { nameOf } from "../notes/noteFields.ts";
import type { Note } from "../notes/Notes.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";

export const MESSAGE_TYPE = {
  mention: 0,
  comment: 10,
  mentionInComment: 20,
  commentReply: 30,
  joinRequest: 40,
  joined: 50,
  reminder: 90,
  system: 100,
} as const;

export interface Content {
  type: number;
  /** The note's name unless given. */
  title?: string;
  body: string;
  /** Further data for the message centre. */
  note?: object;
}

/** Lists show a line of it. Anybody may send thousands, and each device reads them all before it reads its notes. */
const MAX_TEXT_LENGTH = 1000;

interface Row {
  id: number;
  version: number;
  readStatus: number;
  deleteStatus: number;
  note: string;
  /** JSON of the fields that never change, under their wire names. */
  record: string;
}

/** Every user's messages. A version is a time in ms, and every change of a message gives it a new one. */
export class Messages {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
  ) {}

  /** @param sender Undefined for a message that comes from nobody. */
  send(sender: User | undefined, receiver: User, title: string, content: Content, subject = {}): void {
    const { type, body, note } = content;
    const record = {
      ...subject,
      title: toLine(title, MAX_TEXT_LENGTH),
      message_type: type,
      message_body: toLine(body, MAX_TEXT_LENGTH),
      dt_created: Date.now(),
      // Clients refuse a message without these fields.
      sender_guid: sender?.userGuid ?? "",
      sender_id: sender?.userId ?? "",
      sender_alias: sender?.displayName ?? "",
      receiver_guid: receiver.userGuid,
      receiver_id: receiver.userId,
      receiver_alias: receiver.displayName,
    };
    this.db.insert("messages", {
      receiverGuid: receiver.userGuid,
      version: this.nextVersion(receiver),
      note: note ? JSON.stringify(note) : "",
      record: JSON.stringify(record),
    });
  }

  sendAbout(note: Note, sender: User | undefined, receiver: User, content: Content): void {
    const { kbGuid, docGuid, fields } = note;
    const subject = { biz_guid: this.kbs.get(kbGuid)?.bizGuid ?? undefined, kb_guid: kbGuid, document_guid: docGuid };
    this.send(sender, receiver, content.title ?? nameOf(fields), content, subject);
  }

  get(user: User, id: number): object {
    return wireForm(this.ensure(user, id));
  }

  /** Ascending, with the deleted ones: other devices must learn of those. */
  after(user: User, version: number, count: number): object[] {
    const sql = "SELECT * FROM messages WHERE receiverGuid = ? AND version > ? ORDER BY version LIMIT ?";
    return this.db.all<Row>(sql, user.userGuid, version, count).map(wireForm);
  }

  /** Newest first. */
  before(user: User, version: number, count: number): object[] {
    const sql = `SELECT * FROM messages WHERE receiverGuid = ? AND version < ? AND NOT deleteStatus
      ORDER BY version DESC LIMIT ?`;
    return this.db.all<Row>(sql, user.userGuid, version, count).map(wireForm);
  }

  maxVersion(user: User): number {
    return this.db.number("SELECT max(version) AS n FROM messages WHERE receiverGuid = ?", user.userGuid);
  }

  /** Ids of other people's messages change nothing. */
  mark(user: User, ids: number[], flag: "readStatus" | "deleteStatus", value: number): void {
    const sql = `UPDATE messages SET ${flag} = ?, version = ? WHERE receiverGuid = ? AND id = ? AND ${flag} != ?`;
    this.db.transaction(() => {
      for (const id of ids) this.db.run(sql, value, this.nextVersion(user), user.userGuid, id, value);
    });
  }

  /** Records on a request to join how its receiver decided. */
  answerRequest(user: User, id: number, applyRet: string): void {
    const note = JSON.stringify({ ...(JSON.parse(this.ensure(user, id).note || "{}") as object), applyRet });
    this.db.run("UPDATE messages SET note = ?, version = ? WHERE id = ?", note, this.nextVersion(user), id);
  }

  private ensure(user: User, id: number): Row {
    const row = this.db.get<Row>("SELECT * FROM messages WHERE receiverGuid = ? AND id = ?", user.userGuid, id);
    if (!row) throw ApiError.missing("The message");
    return row;
  }

  private nextVersion(user: User): number {
    return Math.max(Date.now(), this.maxVersion(user) + 1);
  }
}

function wireForm({ id, version, readStatus, deleteStatus, note, record }: Row): object {
  return { ...(JSON.parse(record) as object), id, version, note, read_status: readStatus, delete_status: deleteStatus };
}
