import { isEqual } from "es-toolkit";
import { Owner, toErrorMessage } from "../../../base/index.ts";
import { type DocData, MAX_FRAME_BYTES, MOST_FOLLOWED_EDITS, takesContent } from "../../../commons/index.ts";
import type { AuthConnection } from "./AuthConnection.ts";
import { bringUpLeftSteps } from "./bringUpLeftSteps.ts";
import type { LeftSteps } from "./offline/leftSteps.ts";
import type { LocalCopy } from "./offline/LocalCopy.ts";
import { applyRecord, attempt, baseOf, hasGoneOnFrom, mergeWithServer, takeInRecords } from "./offline/merge.ts";
import type { CopyState, MergeInput, Transition } from "./offline/merge.ts";
import { hasCreateInOpRows, isEdit, type Step, toRecord } from "./offline/steps.ts";
import type { OnlineDoc, WriteError } from "./OnlineDoc.ts";
import { isSameWrite, type OpRecord, type ServerSnapshot, type WriteId } from "./service/records.ts";
import { PermissionError } from "./service/serviceErrors.ts";

/** Beyond this many operations of others, a copy without edits takes the service's document instead of their story. */
const LONGEST_REPLAY = 1000;

/** More than the rest of a frame takes. */
const HEADER_BYTES = 1024;

const NO_RIGHT = new Set<unknown>([PermissionError.err, "ERR_OP_SUBMIT_REJECTED"]);
const NOT_APPLICABLE = new Set<unknown>(["ERR_OT_OP_NOT_APPLIED", "ERR_OT_OP_BADLY_FORMED"]);

export interface SessionEnd {
  reason: string;
  /** Sending this write again would not help. */
  refused?: WriteId;
  /** The token does not allow this write. */
  forbidden?: WriteId;
}

interface SessionOwner {
  onCreatedOnline(): void;
  /** The session has given up and disposed of itself. */
  onEnd(end: SessionEnd): void;
}

function mayMoveText(records: readonly OpRecord[], steps: readonly Step[]): boolean {
  const edits = steps.flatMap(({ data }) => (isEdit(data) ? [data] : []));
  return [...records.map(({ op }) => op), ...edits].some((op) => takesContent(op));
}

function isAcknowledgement(record: OpRecord): boolean {
  return !("op" in record || record.create || record.del);
}

/** The service ends the connection over such a frame, and would do so again each time. */
function isTooLargeForFrame(record: OpRecord): boolean {
  const json = JSON.stringify(record);
  return json.length > MAX_FRAME_BYTES / 4 && new Blob([json]).size > MAX_FRAME_BYTES - HEADER_BYTES;
}

/**
 * The exchange with the service from one merge until the link is lost: first the merge, then the local copy's steps go
 * out one at a time while the service's records come in. It keeps nothing that would be missed; whatever goes wrong,
 * it ends, and the next one starts from the stored copy.
 */
export class ServerSession extends Owner {
  isMerged = false;
  private mergeInput: MergeInput | undefined;
  private hasSkippedHistory = false;
  /** The service has other rules than we, and takes only writes that nobody has overtaken. So each is merged here. */
  private mergesHere = false;
  /** Records that wait for a turn, or for those before them, by version. */
  private readonly inbox = new Map<number, OpRecord>();
  private lastSent: WriteId | undefined;
  /** What a closed page has left, as it is at the version that the copy had when we asked. */
  private broughtUp: LeftSteps | "asked" | undefined;
  /** The service's document at some version that we have seen, from which the inbox leads on. */
  private confirmed: ServerSnapshot = { v: 0, data: null };

  constructor(
    private readonly onlineDoc: OnlineDoc,
    private readonly link: AuthConnection,
    private readonly copy: LocalCopy,
    private readonly refused: WriteId | undefined,
    private readonly owner: SessionOwner,
  ) {
    super();
    this.own(() => onlineDoc.destroy());
    const askedAtVer = copy.state.syncVer;
    onlineDoc.once("snapshot", (head) => void this.readHistory(head, askedAtVer));
    onlineDoc.on("record", (record) => {
      if (!isAcknowledgement(record) || !this.inbox.has(record.v)) this.inbox.set(record.v, record);
      if (this.isMerged) copy.requestTurn();
    });
    onlineDoc.on("failure", (error, write) => this.onFailure(error, write));
    onlineDoc.subscribe();
  }

  /** Only in a turn of the local copy. */
  takeTurn(): void {
    try {
      if (this.mergeInput && this.hasSkippedHistory && this.needsHistory(this.mergeInput.head)) {
        // Since the service answered, somebody has typed, or another page has opened the document or stored it.
        void this.readHistory(this.mergeInput.head, this.copy.state.syncVer);
        this.mergeInput = undefined;
      } else if (this.mergeInput && this.isForService(this.mergeInput)) {
        const { askedAtVer: v, base: data = null, history } = this.mergeInput;
        this.confirmed = { v, data };
        for (const record of history) this.inbox.set(record.v, record);
        this.mergeInput = undefined;
        this.isMerged = true;
      } else if (this.mergeInput) {
        const merged = mergeWithServer(
          this.copy.state,
          this.mergeInput,
          this.copy.isAlone && this.copy.unconfirmedCount === 0,
        );
        this.confirmed = this.mergeInput.head;
        this.mergeInput = undefined;
        this.isMerged = true;
        // Stored even when nothing has changed: hosts wait for "local doc updated" to know that the copy is current.
        this.advance({ ...merged, state: { ...merged.state } });
        this.copy.requestTurn(true);
      }
      if (!this.isMerged || this.disposed || !this.takeInInbox() || this.disposed) return;
      this.takeOverLeftSteps();
      this.sendFirstStep();
    } catch (error) {
      this.end({ reason: toErrorMessage(error) });
    }
  }

  /**
   * Where our first step may meet moved text, the service merges it, as it does while we are connected. A step that has been
   * sent before can't be changed any more, so what we would have to add to it would go out behind it, and others would meet
   * a half of the whole.
   */
  private isForService({ head, history, base }: MergeInput): boolean {
    const { state } = this.copy;
    const [first] = state.steps;
    if (!first || !isEdit(first.data) || !base || this.refused) return false;
    // Another page may have moved the stored copy since we asked.
    const missed = history.filter(({ v }) => v >= state.syncVer);
    const isShort = missed.length > 0 && missed.length <= MOST_FOLLOWED_EDITS;
    const areEdits = history.every(({ op, create, del }) => op !== undefined && !create && !del);
    if (!isShort || !areEdits || !mayMoveText(missed, [first])) return false;
    // A server that came back from a backup may have gone on from another document.
    const follow = (doc: DocData | null | undefined, records: readonly OpRecord[]) =>
      attempt(() => records.reduce(applyRecord, doc));
    const known = follow(base, history.slice(0, -missed.length));
    return !!known && isEqual(follow(known, missed), head.data) && hasGoneOnFrom(known, state);
  }

  private needsHistory(head: ServerSnapshot, fromVer = this.copy.state.syncVer): boolean {
    const { copy } = this;
    const missed = head.v - fromVer;
    const needsNone = copy.unconfirmedCount === 0 && (!copy.data || (copy.isAlone && missed > LONGEST_REPLAY));
    return missed > 0 && !needsNone;
  }

  /** Runs outside the lock, so that typing goes on being stored however long the service takes. */
  private async readHistory(head: ServerSnapshot, askedAtVer: number): Promise<void> {
    const { copy } = this;
    const known = copy.state.syncVer === askedAtVer ? baseOf(copy.state) : undefined;
    this.hasSkippedHistory = !this.needsHistory(head, askedAtVer);
    try {
      const history = this.hasSkippedHistory ? [] : await this.link.getOps(askedAtVer, head.v);
      // Without the history, or when our edits would hit others' words, the service's own document has to tell whether ours
      // is the one that it has gone on from.
      const isCertain = known !== undefined && !this.hasSkippedHistory && copy.unconfirmedCount === 0;
      let base = head.v === askedAtVer ? head.data : known;
      if (head.v > askedAtVer && !isCertain) base = await this.readVersion(askedAtVer);
      this.mergeInput = { head, askedAtVer, history, base, refused: this.refused };
      copy.requestTurn();
    } catch (error) {
      this.end({ reason: toErrorMessage(error) });
    }
  }

  private async readVersion(v: number): Promise<DocData | null | undefined> {
    return v === 0 ? null : this.link.getVersion(v);
  }

  /**
   * False while the service's document is deleted and we wait for whoever did it to create it again, and while others'
   * edits wait for the answer to a write of ours.
   */
  private takeInInbox(): boolean {
    const state = this.withBase(this.copy.state);
    if (!state) return false;
    const [first] = state.steps;
    const records: OpRecord[] = [];
    for (let record; (record = this.inbox.get(state.syncVer + records.length));) {
      // An acknowledgement says nothing without the step it is for.
      if (isAcknowledgement(record) && !isSameWrite(first, record)) break;
      records.push(record);
    }
    const nextVer = state.syncVer + records.length;
    if ([...this.inbox.keys()].some((v) => v >= nextVer)) this.onlineDoc.fetchFrom(nextVer);
    // When a write meets moved text, the service brings its words along. Only the answer tells where they are now.
    const answered = records.findIndex((record) => state.steps.some((step) => isSameWrite(step, record))) + 1;
    if (answered > 0) {
      // What follows is for the next step.
      records.length = answered;
    } else if (!this.mergesHere && first && records.length > 0 && isEdit(first.data) && mayMoveText(records, [first])) {
      this.sendFirstStep();
      return false;
    }

    const count = records.length;
    if (!hasCreateInOpRows(state.steps)) while (records.at(-1)?.del) records.pop();
    const oldestNeeded = Math.min(state.syncVer + records.length, this.confirmed.v);
    for (const v of this.inbox.keys()) if (v < oldestNeeded) this.inbox.delete(v);
    if (records.length > 0) this.advance(takeInRecords(state, records));
    return answered > 0 ? this.takeInInbox() : records.length === count;
  }

  /**
   * With the service's document, which a copy that another page has stored lacks. Undefined while a record is on its way
   * without which there is none: others' edits could not be merged well.
   */
  private withBase(state: CopyState): CopyState | undefined {
    const { syncVer } = state;
    const base = baseOf(state);
    if (base !== undefined) {
      this.confirmed = { v: syncVer, data: base };
      return state;
    }
    const records = [...this.inbox.values()].filter(({ v }) => v >= syncVer);
    if (records.length === 0 || !mayMoveText(records, state.steps)) return state;
    while (this.confirmed.v < syncVer) {
      const { v, data } = this.confirmed;
      const record = this.inbox.get(v);
      if (!record || isAcknowledgement(record)) {
        this.onlineDoc.fetchFrom(v);
        return undefined;
      }
      this.confirmed = { v: v + 1, data: applyRecord(data, record) ?? null };
    }
    return this.confirmed.v === syncVer ? { ...state, base: this.confirmed.data } : state;
  }

  /** Those of closed pages that must first be brought up to the copy's version, in a moment when it has none itself. */
  private takeOverLeftSteps(): void {
    const { copy, broughtUp } = this;
    const { syncVer, steps } = copy.state;
    if (broughtUp === "asked" || steps.length > 0) return;
    // Another page may have taken them over since.
    if (copy.leftSteps.some(({ page }) => page === broughtUp?.page)) copy.takeOver(broughtUp as LeftSteps);
    this.broughtUp = undefined;
    const [left] = copy.leftSteps;
    if (!left) return;
    this.broughtUp = "asked";
    bringUpLeftSteps(this.link, left, syncVer).then(
      (reply) => {
        this.broughtUp = reply;
        copy.requestTurn();
      },
      (error: unknown) => this.end({ reason: toErrorMessage(error) }),
    );
  }

  private sendFirstStep(): void {
    // A step that another page, or an earlier session, has sent goes out again: the service takes it only once.
    const { state } = this.copy;
    const [step] = state.steps;
    if (!step || isSameWrite(step, this.lastSent) || !this.copy.maySend(step)) return;
    const write = { src: step.src, seq: step.seq };
    const record = toRecord(step, state.syncVer);
    if (isTooLargeForFrame(record)) return this.end({ reason: "the edit is too large", refused: write });
    this.lastSent = write;
    this.onlineDoc.submit(record);
  }

  private advance(transition: Transition): void {
    this.copy.advance(transition);
    if (transition.createdOnline) this.owner.onCreatedOnline();
  }

  private onFailure({ code, message }: WriteError, write: WriteId): void {
    if (code === "ERR_OTHER_RULES") {
      this.mergesHere = true;
      this.lastSent = undefined;
      this.onlineDoc.fetchFrom(this.copy.state.syncVer);
      return this.copy.requestTurn();
    }
    // Only a service that does not settle conflicts answers so.
    const isConflict = /write conflict/i.test(message);
    this.end({
      reason: `${code ?? "error"}: ${message}`,
      refused: isConflict || NOT_APPLICABLE.has(code) ? write : undefined,
      forbidden: NO_RIGHT.has(code) ? write : undefined,
    });
    if (isConflict) this.link.events.emit("writeConflictError", new Error(message));
  }

  private end(end: SessionEnd): void {
    if (this.disposed) return;
    this.dispose();
    this.owner.onEnd(end);
  }
}
