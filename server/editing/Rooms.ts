import type { Database } from "../store/Database.ts";
import { noteId, type Author, type NoteKey } from "./DocStorage.ts";

/** Presence versions that one run of the server may use; each start begins above all earlier ones. */
const VERSIONS_PER_START = 2 ** 32;

export interface OnlineUser extends Author {
  avatarUrl: string;
  rainbowIndex: number;
}

/** One socket whose handshake was accepted. */
export interface Member {
  readonly user: Omit<OnlineUser, "rainbowIndex">;
  /** As the client names itself on each of its sockets. */
  readonly clientId: string | null | undefined;
  send(frame: object): void;
  close(): void;
  /** Ends the socket with one of the service's error numbers. */
  refuse(err: number): void;
  /** Ends the socket if its user may no longer be here. */
  check(): void;
}

/** Who is connected to which note, and the list of them that the editors are sent. */
export class Rooms {
  /** Per note; the value is set for members who have subscribed to the presence channel. */
  private readonly rooms = new Map<string, Map<Member, OnlineUser | undefined>>();
  private presenceVersion: number;

  constructor(
    private readonly db: Database,
    private readonly maxUsers: number,
  ) {
    db.run("INSERT INTO editorStarts VALUES (1, 1) ON CONFLICT DO UPDATE SET count = count + 1");
    this.presenceVersion = db.number("SELECT count AS n FROM editorStarts") * VERSIONS_PER_START;
  }

  members(note: NoteKey): Member[] {
    return [...(this.rooms.get(noteId(note))?.keys() ?? [])];
  }

  /** @param id as `noteId` gives it. */
  isOpen(id: string): boolean {
    return this.rooms.has(id);
  }

  connectionsOf(userId: string): Member[] {
    return [...this.rooms.values()].flatMap((room) => [...room.keys()].filter(({ user }) => user.userId === userId));
  }

  /** False when the note is full. Further windows of one user take no further place. */
  enter(note: NoteKey, member: Member): boolean {
    const users = new Set([member, ...this.members(note)].map(({ user }) => user.userId));
    if (users.size > this.maxUsers) return false;
    const room = this.rooms.get(noteId(note)) ?? new Map<Member, OnlineUser | undefined>();
    this.rooms.set(noteId(note), room.set(member, undefined));
    return true;
  }

  setPresent(note: NoteKey, member: Member, isPresent: boolean): void {
    const room = this.rooms.get(noteId(note));
    if (!room?.has(member) || (!isPresent && !room.get(member))) return;
    room.set(
      member,
      isPresent ? { ...member.user, rainbowIndex: this.rainbowIndex(note, member.user.userId) } : undefined,
    );

    const present = [...room].flatMap(([listener, user]) => (user ? [{ listener, user }] : []));
    const users = [...new Map(present.map(({ user }) => [user.userId, user])).values()];
    const change = { reason: isPresent ? "join" : "leave", userId: member.user.userId };
    const frame = {
      a: "p",
      ch: noteId(note),
      id: "onlineUsers",
      pv: ++this.presenceVersion,
      p: { type: "onlineUsers", users, change },
    };
    for (const { listener } of present) listener.send(frame);
  }

  leave(note: NoteKey, member: Member): void {
    this.setPresent(note, member, false);
    const room = this.rooms.get(noteId(note));
    room?.delete(member);
    if (room?.size === 0) this.rooms.delete(noteId(note));
  }

  remove({ kbGuid, docGuid }: NoteKey): void {
    this.db.run("DELETE FROM editorColors WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
  }

  /** Users are numbered in the order in which they first came to the note. */
  private rainbowIndex({ kbGuid, docGuid }: NoteKey, userGuid: string): number {
    const where = "FROM editorColors WHERE kbGuid = ?1 AND docGuid = ?2";
    this.db.run(`INSERT OR IGNORE INTO editorColors SELECT ?1, ?2, ?3, count(*) ${where}`, kbGuid, docGuid, userGuid);
    return this.db.number(`SELECT rainbowIndex AS n ${where} AND userGuid = ?3`, kbGuid, docGuid, userGuid);
  }
}
