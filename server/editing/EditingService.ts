import { setImmediate as nextTurn } from "node:timers/promises";
import ShareDB from "sharedb";
import {
  composeOps,
  type DocData,
  type DocOp,
  DocType,
  followTexts,
  isEmptyTextBlock,
  isSoundDocument,
  keepPasswords,
  MERGE_RULES,
  MOST_FOLLOWED_EDITS,
  takesContent,
  withLaterDiscussions,
} from "../../commons/index.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Database } from "../store/Database.ts";
import { changesComments, CommentAuthors } from "./CommentAuthors.ts";
import { createSeal } from "./createSeal.ts";
import { DocStorage, type Author, type NoteKey, type Snapshot, type StoredOp } from "./DocStorage.ts";
import { EditorSocket, FRAME_ERROR, type SocketContext, type SocketEnd } from "./EditorSocket.ts";
import { fixups } from "./fixups.ts";
import { Rooms } from "./Rooms.ts";
import { Versions, type VersionEntry } from "./Versions.ts";

const DEFAULT_MAX_USERS = 100;
/** In edits. */
const LONGEST_VERSION = 1000;

ShareDB.types.register(DocType as unknown as Parameters<typeof ShareDB.types.register>[0]);

// At this level the library prints every refused write, which is the client's business.
ShareDB.logger.setMethods({ info() {} });

interface EditingOptions {
  db: Database;
  verify: SocketContext["verify"];
  /** After every stored write. */
  onChanged(note: NoteKey): void;
  /** In one note at a time. */
  maxUsers?: number;
}

/** A write as clients are told of it. */
interface PublicOp extends Omit<StoredOp, "m"> {
  fixup?: { op: DocOp }[];
  meta: { createdBy?: Author };
}

/** What our checks see of the library's state while it takes a write. */
interface Submission {
  agent: { custom: { author?: Author; takesFixups?: true; mergeRules?: number } };
  collection: string;
  id: string;
  op: StoredOp;
  snapshot: Snapshot;
  custom: { dataBefore?: DocData; sent?: DocOp };
  /** What its writer had not seen. */
  ops: StoredOp[];
  /** Adds to the write. Its writer is told so with the answer. */
  $fixup(op: DocOp): void;
}

function refusal(code: string, message: string) {
  return { code, message };
}

/** Whether most lines go at once, which may be a slip of the hand. */
function losesMost(before: DocData, after: DocData): boolean {
  // This is asked for every letter, also in a long note.
  if (before.blocks.every(({ id }, index) => id === after.blocks[index]?.id)) return false;
  const kept = new Set(after.blocks.map(({ id }) => id));
  const lines = before.blocks.filter((block) => !isEmptyTextBlock(block));
  const lost = lines.filter(({ id }) => !kept.has(id)).length;
  return lost > 0 && lost * 2 >= lines.length;
}

/** The shared documents of notes: takes editors' writes, stores them before it acknowledges them, and passes them on. */
export class EditingService {
  readonly storage: DocStorage;
  readonly versions: Versions;
  private readonly rooms: Rooms;
  private readonly commentAuthors: CommentAuthors;
  private readonly backend: ShareDB;

  constructor(private readonly options: EditingOptions) {
    this.storage = new DocStorage(options.db, (note) => this.rooms.isOpen(note));
    this.versions = new Versions(options.db, this.storage);
    this.commentAuthors = new CommentAuthors(options.db);
    this.rooms = new Rooms(options.db, options.maxUsers ?? DEFAULT_MAX_USERS);
    this.backend = new ShareDB({ db: this.storage, presence: true, doNotForwardSendPresenceErrorsToClient: true });
    this.use("submit", ({ op, agent, custom }) => {
      custom.sent = op.op;
      return checkWrite(Object.assign(op, { m: { ...op.m, createdBy: agent.custom.author } }));
    });
    this.use("apply", (submission) => {
      const { op, ops, agent, custom, snapshot, collection, id } = submission;
      // Only one side may merge when their rules differ, and the writer has to in any case.
      const { mergeRules = MERGE_RULES } = agent.custom;
      if (ops.length > 0 && mergeRules !== MERGE_RULES) return refusal("ERR_OTHER_RULES", "Others were first");
      custom.dataBefore = op.create ? undefined : snapshot.data;
      const added = [this.follow(submission), this.nameAuthors(submission), this.keepPasswords(submission)].filter(
        (fixup) => fixup !== null,
      );
      if (op.op && added.length > 0)
        fixups.set(
          op.op,
          added.map((fixup) => ({ op: fixup })),
        );
      if (op.del) this.versions.keepPresent({ kbGuid: collection, docGuid: id });
    });
    this.use("commit", ({ op, custom, snapshot, collection, id }) => {
      if (!op.del && !isSoundDocument(snapshot.data, custom.dataBefore))
        return refusal("ERR_OT_OP_NOT_APPLIED", "The result is not a valid document");
      const note = { kbGuid: collection, docGuid: id };
      if (custom.dataBefore && snapshot.data && losesMost(custom.dataBefore, snapshot.data))
        this.versions.keepPresent(note);
      this.commentAuthors.remember(note, custom.dataBefore, snapshot.data);
      this.commentAuthors.remember(note, snapshot.data, custom.dataBefore);
      return undefined;
    });
    this.use("afterWrite", ({ collection, id, snapshot }) => {
      const note = { kbGuid: collection, docGuid: id };
      // Somebody who writes for hours without a pause can go back too, and sees the edits in lists of a bearable length.
      if (snapshot.v % LONGEST_VERSION === 0) this.versions.keepPresent(note);
      options.onChanged(note);
    });
  }

  /** The caller hands the socket's frames to the result, and closes it when the socket closes. */
  connect(note: NoteKey, end: SocketEnd): EditorSocket {
    const { db, verify } = this.options;
    return new EditorSocket(
      {
        backend: this.backend,
        rooms: this.rooms,
        verify,
        latest: (key) => this.storage.latest(key),
        stored: () => db.flushed(),
      },
      note,
      end,
    );
  }

  /** The writes from version `from` up to, not including, `to`. Others come in between: it may be years of them. */
  async history(note: NoteKey, from: number, to: number): Promise<PublicOp[]> {
    const found: PublicOp[] = [];
    const end = Math.min(to, this.storage.latest(note));
    for (let start = Math.max(from, 0); start < end; start += LONGEST_VERSION) {
      const writes = this.storage.readOps(note, start, Math.min(start + LONGEST_VERSION, end));
      for (const { v, src, seq, op, create, del, m } of writes)
        found.push({ v, src, seq, op, create, del, fixup: m?.fixup, meta: { createdBy: m?.createdBy } });
      await nextTurn();
    }
    return found;
  }

  /** Gives the note this content, whether or not it had any. Open editors show it; what they had not sent is dropped. */
  replace(note: NoteKey, data: unknown, author: Author): void {
    if (!isSoundDocument(data)) throw ApiError.invalid("The data is not a valid document");
    this.versions.keepPresent(note);
    this.commentAuthors.remember(note, this.storage.read(note).data);
    const ops = this.storage.replace(note, { comments: {}, ...(data as object) } as DocData, author);
    const { kbGuid: c, docGuid: d } = note;
    // The channel is the one on which the library publishes a document's writes.
    for (const { m: _m, ...op } of ops) this.backend.pubsub.publish([`${c}.${d}`], { ...op, c, d }, () => {});
    this.options.onChanged(note);
  }

  /** Undefined when the document did not exist at that version. */
  async revert(note: NoteKey, version: number, author: Author): Promise<VersionEntry | undefined> {
    const data = this.versions.dataAt(note, version);
    if (!data) return undefined;
    const seal = await createSeal(this.storage, note, data);
    const present = this.storage.read(note).data;
    const kept = present ? withLaterDiscussions(data, present) : data;
    const reverted = present
      ? DocType.apply(
          kept,
          keepPasswords(present, () => kept),
        )
      : kept;
    this.replace(note, { ...seal(reverted), meta: { ...data.meta, revertedBy: author } }, author);
    return this.versions.create(note, { tag: "", published: false, createdBy: author, source: { restore: version } });
  }

  remove(note: NoteKey): void {
    this.storage.remove(note);
    this.versions.remove(note);
    this.commentAuthors.remove(note);
    this.rooms.remove(note);
    for (const member of this.rooms.members(note)) member.refuse(FRAME_ERROR.reload);
  }

  /** Ends the user's sockets that have no right any more. Others learn of a lost right with their next frame. */
  checkGrants(userId: string): void {
    for (const member of this.rooms.connectionsOf(userId)) member.check();
  }

  close(): Promise<void> {
    return new Promise((resolve) => this.backend.close(() => resolve()));
  }

  /**
   * Brings words to where others have moved their line. It becomes a part of the write, so that nobody can come in between.
   * A writer who isn't told of it, or has missed more than a few edits, does so with a write of their own.
   */
  private follow(submission: Submission): DocOp {
    const { op, ops, agent, custom, snapshot, collection, id } = submission;
    const edits = [custom.sent, ...ops.map((other) => other.op)];
    const hasMet = ops.length > 0 && ops.length <= MOST_FOLLOWED_EDITS && !edits.includes(undefined);
    if (!agent.custom.takesFixups || !hasMet || !edits.some(takesContent)) return null;
    const [sent = null, ...others] = edits;
    try {
      const base = this.storage.dataAt({ kbGuid: collection, docGuid: id }, snapshot.v - ops.length);
      const followed = base && followTexts(base, sent, composeOps(others as DocOp[]), op.op ?? null);
      if (followed) submission.$fixup(followed);
      return followed ?? null;
    } catch (error) {
      // The write itself holds.
      console.warn(`EditingService - cannot follow moved text - ${(error as Error).message}`);
      return null;
    }
  }

  /** Also a client of somebody's own can't speak in another's name. */
  private nameAuthors(submission: Submission): DocOp {
    const { op, agent, snapshot, collection, id } = submission;
    const { author } = agent.custom;
    if (!author || op.del || (op.op && !changesComments(op.op))) return null;
    const after = dataAfter(submission);
    const before = op.create ? undefined : snapshot.data;
    const note = { kbGuid: collection, docGuid: id };
    const corrected = after && this.commentAuthors.correct(note, before, after, author, snapshot.v === 0);
    if (corrected) submission.$fixup(corrected);
    return corrected ?? null;
  }

  /** A write takes no password off an encrypted text, whatever its writer has merged. */
  private keepPasswords(submission: Submission): DocOp {
    const { op, snapshot } = submission;
    if (!snapshot.data || !takesContent(op.op)) return null;
    const kept = keepPasswords(snapshot.data, () => dataAfter(submission));
    if (kept) submission.$fixup(kept);
    return kept;
  }

  /** `step` refuses the write by returning the reason. */
  private use(
    action: "submit" | "apply" | "commit" | "afterWrite",
    step: (submission: Submission) => object | void,
  ): void {
    this.backend.use(action, (context, next) => {
      let refused: unknown;
      try {
        refused = step(context as unknown as Submission);
      } catch (error) {
        refused = error;
      }
      next(refused);
    });
  }
}

/** Undefined for a write that does not fit. The library refuses it in a moment, and says why. */
function dataAfter({ op, snapshot }: Submission): DocData | undefined {
  try {
    return op.create ? op.create.data : snapshot.data && DocType.apply(snapshot.data, op.op ?? null);
  } catch {
    return undefined;
  }
}

function checkWrite(write: StoredOp): object | undefined {
  try {
    if (write.create && write.create.type !== DocType.uri) throw new Error("Unknown document type");
    if (write.op !== undefined) DocType.checkValidOp(write.op);
    return undefined;
  } catch (error) {
    return refusal("ERR_OT_OP_BADLY_FORMED", (error as Error).message);
  }
}
