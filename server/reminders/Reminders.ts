import { setImmediate as nextTurn } from "node:timers/promises";
import { uniqBy } from "es-toolkit";
import { MESSAGE_TYPE } from "../messages/Messages.ts";
import { nameOf } from "../notes/noteFields.ts";
import type { Note } from "../notes/Notes.ts";
import type { Services } from "../Services.ts";
import { callTo } from "../sharing/callTo.ts";
import { findReminders } from "./findReminders.ts";

const CHECK_MS = 5000;
/** What falls due while the server is off for a weekend still comes. */
const LONGEST_DELAY_MS = 3 * 86_400_000;

type Needs = Pick<Services, "db" | "documents" | "notes" | "access" | "users" | "kbs" | "messages" | "log">;

interface Row {
  noteId: number;
  /** Empty for a note from before an update, in which nobody has looked for reminders yet. */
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
    const updated = db.number("SELECT moment AS n FROM reminders WHERE noteId = ? AND boxId = ''", id);
    const written = Math.max(updated, documents.lastChange(kbGuid, docGuid));
    const remove = `DELETE FROM reminders
      WHERE noteId = ? AND (boxId, moment) NOT IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))`;
    const add = `INSERT INTO reminders (noteId, boxId, moment, isSent)
      SELECT ?, value ->> 0, value ->> 1, value ->> 1 <= ? FROM json_each(?) WHERE true ON CONFLICT DO NOTHING`;
    db.run(remove, id, wanted);
    db.run(add, id, written, wanted);
  }

  /** One at a time, with turns for others in between, and the latest first: an update leaves many notes to look into. */
  async sendDue(): Promise<void> {
    const { db, log } = this.services;
    const sql = `SELECT noteId, boxId, moment FROM reminders
      WHERE NOT isSent AND moment <= ? ORDER BY moment DESC LIMIT 1`;
    while (!this.isClosed) {
      const due = db.get<Row>(sql, Date.now());
      if (!due) return;
      try {
        await this.lookInto(due);
      } catch (error) {
        // A note that can't be read must not hold up the others.
        log.error("sending a reminder failed", error);
        this.settle(due);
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

  private async lookInto(due: Row): Promise<void> {
    const { db, notes, documents } = this.services;
    const { kbGuid, docGuid } = notes.byId(due.noteId);
    const setterGuid = due.boxId ? await documents.boxAuthor(kbGuid, docGuid, due.boxId) : undefined;
    db.transaction(() => {
      const note = notes.byId(due.noteId);
      if (due.boxId) this.send(note, due, setterGuid);
      else this.follow(note);
    });
  }

  private settle({ noteId, boxId, moment }: Row): void {
    const sql = "UPDATE reminders SET isSent = 1 WHERE noteId = ? AND boxId = ? AND moment = ?";
    this.services.db.run(sql, noteId, boxId, moment);
  }

  /** To the people whom the line mentions, else to who has set the date, else to the note's owner. */
  private send(note: Note, due: Row, setterGuid = note.ownerGuid): void {
    const { documents, access, users } = this.services;
    const { boxId, moment } = due;
    this.settle(due);
    const reminder = findReminders(documents.read(note.kbGuid, note.docGuid)).find(
      (found) => found.boxId === boxId && found.moment === moment,
    );
    if (!reminder || note.trashed || moment < Date.now() - LONGEST_DELAY_MS) return;

    const owner = users.ensure(note.ownerGuid);
    const setter = users.get(setterGuid) ?? owner;
    const mentioned = reminder.mentioned.flatMap((person) => users.find(person) ?? []);
    const [receivers = []] = [uniqBy(mentioned, ({ userGuid }) => userGuid), [setter], [owner]]
      .map((people) => people.filter((person) => access.canRead(person, note)))
      .filter((people) => people.length > 0);
    // Lists show a message's title only.
    const name = nameOf(note.fields);
    const content = { type: MESSAGE_TYPE.reminder, title: reminder.line || name, body: name };
    // Others may have written in the line since, so it comes in nobody's name.
    for (const receiver of receivers) callTo(this.services, note, undefined, receiver, content);
  }
}
