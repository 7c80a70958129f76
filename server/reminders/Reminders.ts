import { createHash } from "node:crypto";
import { setImmediate as nextTurn } from "node:timers/promises";
import { uniqBy } from "es-toolkit";
import type { User } from "../accounts/Users.ts";
import { MESSAGE_TYPE } from "../messages/Messages.ts";
import { nameOf } from "../notes/noteFields.ts";
import type { Note } from "../notes/Notes.ts";
import type { Services } from "../Services.ts";
import { blockLine, rowLine } from "../search/documentLines.ts";
import { callTo } from "../sharing/callTo.ts";
import { findReminders, type Reminder } from "./findReminders.ts";

const DAY_MS = 86_400_000;
const CHECK_MS = 5000;
/** What falls due while the server is off for a weekend still comes. */
const LONGEST_DELAY_MS = 3 * DAY_MS;
/** A note is read a moment after it was changed, and its writer may have typed on meanwhile. */
const READING_DELAY_MS = 60_000;
/** That others can bring about: out of one note, or with dates that one other person has set. */
const MAX_A_DAY = 20;
/** With dates that one has set oneself in a note in which others write, too: they could copy them. */
const MAX_OWN_A_DAY = 200;

type Needs = Pick<Services, "db" | "documents" | "notes" | "access" | "users" | "kbs" | "messages" | "log">;

interface Due {
  /** Empty for a note from before an update, in which nobody has looked for reminders since. */
  boxId: string;
  moment: number;
}

/**
 * Sends the reminders of the due dates in co-edited notes. Its table says only when to look into which note. Whom to
 * remind, and whether at all, is what the note says then.
 */
export class Reminders {
  private timer: NodeJS.Timeout | undefined;
  private sending: Promise<void> = Promise.resolve();
  private isClosed = false;

  constructor(private readonly services: Needs) {}

  start(): void {
    const send = () => {
      this.sending = this.sending
        .then(() => this.sendDue())
        .catch((error: unknown) => this.services.log.error("sending reminders failed", error));
    };
    this.timer = setInterval(send, CHECK_MS);
    send();
  }

  /** Call when the note's document may have changed. What was past when it was written counts as sent. */
  follow({ id, kbGuid, docGuid }: Pick<Note, "id" | "kbGuid" | "docGuid">): void {
    const { db, documents } = this.services;
    const reminders = findReminders(documents.read(kbGuid, docGuid));
    const wanted = JSON.stringify(reminders.map(({ boxId, moment }) => [boxId, moment]));
    const updated = db.number("SELECT max(moment) AS n FROM reminders WHERE noteId = ? AND boxId = ''", id);
    const written = Math.max(updated, documents.lastChange(kbGuid, docGuid) - READING_DELAY_MS);
    const remove = `DELETE FROM reminders
      WHERE noteId = ? AND (boxId, moment) NOT IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))`;
    const add = `INSERT INTO reminders (noteId, boxId, moment, isSent)
      SELECT ?, value ->> 0, value ->> 1, value ->> 1 <= ? FROM json_each(?) WHERE true ON CONFLICT DO NOTHING`;
    db.run(remove, id, wanted);
    db.run(add, id, written, wanted);
  }

  /**
   * A note at a time, with turns for others in between, and the latest first: an update leaves many to look into. Of a
   * note and its copies, the oldest comes first.
   */
  async sendDue(): Promise<void> {
    const { db, log } = this.services;
    const waiting = "FROM reminders WHERE NOT isSent AND moment <= ?";
    while (!this.isClosed) {
      const now = Date.now();
      const noteId = db.number(`SELECT noteId AS n ${waiting} ORDER BY moment DESC, noteId LIMIT 1`, now);
      if (!noteId) return;
      const due = db.all<Due>(`SELECT boxId, moment ${waiting} AND noteId = ? ORDER BY moment`, now, noteId);
      try {
        await this.lookInto(noteId, due);
      } catch (error) {
        // A note that can't be read must not hold up the others.
        log.error("sending a reminder failed", error);
        this.settle(noteId, due);
      }
      // On a full disk it is still waiting, and would be looked into again and again.
      await db.committed();
      await nextTurn();
    }
  }

  async close(): Promise<void> {
    this.isClosed = true;
    clearInterval(this.timer);
    await this.sending;
  }

  private async lookInto(noteId: number, due: Due[]): Promise<void> {
    const { db, notes, documents } = this.services;
    const { kbGuid, docGuid } = notes.byId(noteId);
    const boxIds = due.map(({ boxId }) => boxId).filter(Boolean);
    const setters = await documents.boxAuthors(kbGuid, docGuid, "calendar", boxIds);
    db.transaction(() => {
      this.settle(noteId, due);
      const note = notes.byId(noteId);
      if (boxIds.length < due.length) this.follow(note);
      if (note.trashed) return;
      const document = documents.read(kbGuid, docGuid);
      const reminders = findReminders(document);
      for (const { boxId, moment } of due) {
        const reminder = reminders.find((found) => found.boxId === boxId && found.moment === moment);
        if (reminder && moment >= Date.now() - LONGEST_DELAY_MS)
          this.send(note, document, reminder, setters.get(boxId));
      }
    });
  }

  private settle(noteId: number, due: Due[]): void {
    const sql = "UPDATE reminders SET isSent = 1 WHERE noteId = ? AND boxId = ? AND moment = ?";
    for (const { boxId, moment } of due) this.services.db.run(sql, noteId, boxId, moment);
  }

  /** To the people whom the line mentions, else to who has set the date, else to the note's owner. */
  private send(note: Note, document: unknown, reminder: Reminder, setterGuid = note.ownerGuid): void {
    const { access, users } = this.services;
    const owner = users.ensure(note.ownerGuid);
    const setter = users.get(setterGuid) ?? owner;
    const mentioned = reminder.mentioned.flatMap((person) => users.find(person) ?? []);
    const [receivers = []] = [uniqBy(mentioned, ({ userGuid }) => userGuid), [setter], [owner]]
      .map((people) => people.filter((person) => access.canRead(person, note)))
      .filter((people) => people.length > 0);
    const line = blockLine(reminder.block).trim();
    // Lists show a message's title only.
    const name = nameOf(note.fields);
    const title = line || rowLine(document, reminder.block) || name;
    const content = { type: MESSAGE_TYPE.reminder, title, body: name };
    for (const receiver of receivers) {
      // Others may have written in the line since, so it comes in nobody's name.
      if (this.noteReceiver(receiver, note, reminder, setter, line))
        callTo(this.services, note, undefined, receiver, content, reminder.block.id);
    }
  }

  /** False when the person has got the same out of a copy of the note, or has got too many. */
  private noteReceiver(receiver: User, note: Note, { boxId, moment }: Due, setter: User, line: string): boolean {
    const { db, access } = this.services;
    const { userGuid } = receiver;
    const [like, most] =
      setter.userGuid === userGuid
        ? ["noteId = ?3 AND setterGuid = ?4", MAX_OWN_A_DAY]
        : ["setterGuid != userGuid AND (noteId = ?3 OR setterGuid = ?4)", MAX_A_DAY];
    const recent = `SELECT count(*) AS n FROM remindedPeople WHERE userGuid = ?1 AND moment > ?2 AND ${like}`;
    const isShared = !access.isOnlyWriter(receiver, note.kbGuid, note.docGuid);
    if (isShared && db.number(recent, userGuid, moment - DAY_MS, note.id, setter.userGuid) >= most) return false;
    db.run("DELETE FROM remindedPeople WHERE userGuid = ? AND moment < ?", userGuid, Date.now() - LONGEST_DELAY_MS);
    // The words are only in the note.
    const lineHash = createHash("sha256").update(line).digest("hex");
    // Cut out and pasted, the line has a date with another id, which copies of the note may have as well.
    const same = "SELECT 1 FROM remindedPeople WHERE userGuid = ? AND moment = ? AND noteId = ? AND lineHash = ?";
    const isAlike = line !== "" && db.get(same, userGuid, moment, note.id, lineHash) !== undefined;
    const add = `INSERT INTO remindedPeople (userGuid, moment, boxId, lineHash, noteId, setterGuid)
      VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`;
    return db.run(add, userGuid, moment, boxId, lineHash, note.id, setter.userGuid) > 0 && !isAlike;
  }
}
