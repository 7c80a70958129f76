import { Duplex } from "node:stream";
import type ShareDB from "sharedb";
import { z } from "zod";
import { isNestedDeeply } from "../../commons/index.ts";
import { noteId, type Author, type NoteKey } from "./DocStorage.ts";
import { fixups } from "./fixups.ts";
import type { Member, Rooms } from "./Rooms.ts";

/** The numbers of the service's own error frames. */
export const FRAME_ERROR = { auth: 1001, maxUsers: 1003, reload: 1004, docId: 1005 } as const;

/** Only an edit may be longer: everything else is sent on to everybody in the note, many times a minute. */
const MAX_SMALL_FRAME_LENGTH = 64 * 1024;
/** Looking a right up costs as much as an edit. Most that lose one are told at once. */
const GRANT_MS = 1000;
const SHORTEST_KB_GUID = 2;
const SHORTEST_DOC_GUID = 5;
/** The one presence id that belongs to the service. */
const SERVICE_PRESENCE = "onlineUsers";

/** What a valid token allows on one note. */
export interface Grant extends Author {
  permission: "r" | "w";
}

export interface SocketEnd {
  send(text: string): void;
  close(): void;
}

export interface SocketContext {
  backend: ShareDB;
  rooms: Rooms;
  /** Undefined when the token is not, or no longer, good for this note. */
  verify(token: string, note: NoteKey): Grant | undefined;
  /** The note's present version. */
  latest(note: NoteKey): number;
  /** Resolves when every edit that the service has taken until now is on the disk. */
  stored(): Promise<void>;
}

const frameSchema = z.looseObject({ a: z.string() });
type Frame = z.output<typeof frameSchema>;

const handshakeSchema = z.object({
  id: z.string().max(64).nullish(),
  auth: z.object({ token: z.string(), avatarUrl: z.string().max(2000).catch("") }),
  /** Its writes may be added to. */
  takesFixups: z.literal(true).optional(),
  /** By which it merges. Older clients don't say so. */
  mergeRules: z.number().optional(),
});

/** What was last written of an operation, which the library hands to each of its readers in a frame of its own. */
const opTexts = new WeakMap<object, { v: unknown; text: string }>();

function toText(frame: object): string {
  const { a, op, v } = frame as Frame;
  if (a !== "op" || typeof op !== "object" || op === null) return JSON.stringify(frame);
  const known = opTexts.get(op);
  if (known && known.v === v) return known.text;
  const text = JSON.stringify(frame);
  opTexts.set(op, { v, text });
  return text;
}

function parseFrame(text: string): Frame | undefined {
  try {
    return frameSchema.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}

/**
 * One editor's socket. It stands before the library and lets through only what the token allows on the note that the
 * address names; nothing reaches the library, and nothing comes from it, before a handshake with a good token.
 */
export class EditorSocket {
  private session: { token: string; member: Member; stream: Duplex; firstVersion: number } | undefined;
  private isClosed = false;
  private granted: { grant: Grant; until: number } | undefined;
  /** Settles with the last frame. Each waits for those before it, and until the edits that it tells of can't be lost. */
  private sent: Promise<void> = Promise.resolve();

  constructor(
    private readonly context: SocketContext,
    private readonly note: NoteKey,
    private readonly end: SocketEnd,
  ) {}

  /** Whether there was a handshake with a good token. */
  get isAdmitted(): boolean {
    return this.session !== undefined;
  }

  receive(text: string): void {
    if (this.isClosed) return;
    const frame = parseFrame(text);
    if (!frame || (frame.a !== "op" && text.length > MAX_SMALL_FRAME_LENGTH)) this.close();
    else if (isNestedDeeply(text)) this.reject(frame, "ERR_OT_OP_BADLY_FORMED", "The data is nested too deeply");
    else if (frame.a === "ping") this.end.send('{"a":"pong"}');
    else if (frame.a === "hs") this.shakeHands(frame);
    else this.filter(frame);
  }

  /** Rights can be lost, and tokens expire, while a socket is open. Ends the socket when it has no grant. */
  checkGrant(): Grant | undefined {
    const grant = this.session && this.context.verify(this.session.token, this.note);
    this.granted = grant && { grant, until: performance.now() + GRANT_MS };
    if (!grant) this.refuse(FRAME_ERROR.auth);
    return grant;
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.end.close();
    if (!this.session) return;
    this.session.stream.destroy();
    this.context.rooms.leave(this.note, this.session.member);
  }

  private send(frame: object): void {
    if (this.isClosed) return;
    const { op } = frame as Frame;
    const fixup = typeof op === "object" && op ? fixups.get(op) : undefined;
    const text = toText(fixup ? { ...frame, fixup } : frame);
    const send = () => {
      if (!this.isClosed) this.end.send(text);
    };
    // When the disk refuses, the client gets no answer and sends its edits again.
    this.sent = Promise.all([this.sent, this.context.stored()])
      .then(send)
      .catch(() => this.close());
  }

  private refuse(err: number): void {
    if (!this.isClosed) this.end.send(JSON.stringify({ err }));
    this.close();
  }

  /** Clients send it twice: when the socket opens, and again when the library greets them. */
  private shakeHands({ auth, ...frame }: Frame): void {
    const { note, context } = this;
    if (note.kbGuid.length < SHORTEST_KB_GUID || note.docGuid.length < SHORTEST_DOC_GUID)
      return this.refuse(FRAME_ERROR.docId);
    const shake = handshakeSchema.safeParse({ ...frame, auth }).data;
    const claim = shake?.auth;
    const grant = claim && context.verify(claim.token, note);
    if (!grant || (this.session && this.session.member.user.userId !== grant.userId))
      return this.refuse(FRAME_ERROR.auth);

    if (!this.session) {
      const { userId, displayName } = grant;
      const { id: clientId } = shake;
      // Who connects anew has given up the socket before. A write that still came through it would reach everybody else.
      for (const other of context.rooms.members(note))
        if (clientId && other.clientId === clientId && other.user.userId === userId) other.close();
      const member: Member = {
        user: { userId, displayName, avatarUrl: claim.avatarUrl },
        clientId,
        close: () => this.close(),
        send: (message) => this.send(message),
        refuse: (err) => this.refuse(err),
        check: () => void this.checkGrant(),
      };
      if (!context.rooms.enter(note, member)) return this.refuse(FRAME_ERROR.maxUsers);
      const stream = this.openStream(member);
      this.session = { token: claim.token, member, stream, firstVersion: context.latest(note) };
      Object.assign(context.backend.listen(stream).custom as object, {
        author: { userId, displayName },
        takesFixups: shake.takesFixups,
        mergeRules: shake.mergeRules,
      });
    }
    this.session.token = claim.token;
    this.granted = undefined;
    this.session.stream.push(frame);
  }

  private openStream(member: Member): Duplex {
    const stream = new Duplex({
      objectMode: true,
      read() {},
      // An error must reach the stream, which ends this socket; thrown through the library it would end the server.
      write: (frame: Frame, _encoding, done) => {
        try {
          this.send(frame);
          if ((frame.a === "ps" || frame.a === "pu") && !frame.error)
            this.context.rooms.setPresent(this.note, member, frame.a === "ps");
          done();
        } catch (error) {
          done(error as Error);
        }
      },
    });
    return stream.on("finish", () => this.close()).on("error", () => this.close());
  }

  private filter(frame: Frame): void {
    const isFresh = this.granted && this.granted.until > performance.now();
    const grant = isFresh ? this.granted?.grant : this.checkGrant();
    if (!grant) return;
    // What was written before comes to a reader as the history shows it, over HTTP, and no client of ours asks for it here.
    const asksForPast =
      (frame.a === "f" || frame.a === "s") && Number(frame.v ?? Infinity) < (this.session?.firstVersion ?? 0);
    if (asksForPast && grant.permission !== "w") return this.close();
    const allowed = this.admit(frame, grant);
    if (allowed) this.session?.stream.push(allowed);
    else this.reject(frame, "ERR_OP_SUBMIT_REJECTED", "you don't have required permission");
  }

  private reject({ a, c, d, ch, id, pv, v, src, seq }: Frame, code: string, message: string): void {
    this.send({ a, c, d, ch, id, pv, v, src, seq, error: { code, message } });
  }

  /** The frame as it may go on to the library, if at all. */
  private admit(frame: Frame, grant: Grant): object | undefined {
    const isOurDoc = frame.c === this.note.kbGuid && frame.d === this.note.docGuid;
    const isOurChannel = frame.ch === noteId(this.note);
    switch (frame.a) {
      case "f":
      case "s":
      case "u":
        return isOurDoc ? frame : undefined;
      case "op":
        return isOurDoc && grant.permission === "w" ? frame : undefined;
      case "ps":
      case "pu":
      case "pr":
        return isOurChannel ? frame : undefined;
      case "p":
        return isOurChannel && frame.id !== SERVICE_PRESENCE ? admitPresence(frame, grant) : undefined;
      default:
        return undefined;
    }
  }
}

/** Nobody speaks in another's name or in the service's, and a reader holds no block. */
function admitPresence({ a, ch, id, pv, p }: Frame, { userId, displayName, permission }: Grant): object | undefined {
  if (typeof p !== "object") return undefined;
  const { type } = (p ?? {}) as { type?: unknown };
  if (type === SERVICE_PRESENCE || (type === "exclusiveBlock" && permission !== "w")) return undefined;
  const sender = type === "exclusiveBlock" ? { userId, displayName } : type === "remoteCaretPos" ? { userId } : {};
  return { a, ch, id, pv, p: p && { ...p, ...sender } };
}
