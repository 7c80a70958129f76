import { composeOps, type DocData, type DocOp, DocType, followTexts } from "../../../../commons/index.ts";
import { type CopyState, takeInRecords } from "../offline/merge.ts";
import type { OpRecord, WriteId } from "../service/records.ts";

/** What the editing service makes of writes, without a network or a database. */
export class Service {
  readonly records: OpRecord[] = [];
  private readonly versions: DocData[];

  constructor(data: DocData) {
    this.versions = [data];
  }

  get data(): DocData {
    return this.versions.at(-1) as DocData;
  }

  write(op: DocOp, id: WriteId, fromVer: number): void {
    const others = this.records.slice(fromVer).map(({ op: other = null }) => other);
    const arriving = others.reduce((own, other) => DocType.transform(own, other, "left"), op);
    const followed = followTexts(this.versions[fromVer] as DocData, op, composeOps(others), arriving);
    const written = composeOps([arriving, followed]);
    this.records.push({ v: this.records.length, op: written, fixup: followed ? [{ op: followed }] : undefined, ...id });
    this.versions.push(DocType.apply(this.data, written));
  }
}

/** Somebody's copy of the note, who sends and receives only when told to. */
export class Writer<Note extends Service = Service> {
  copy: CopyState;
  /** What the note has gone on without. */
  readonly setAside: DocData[] = [];
  private sentCount = 0;

  constructor(
    protected readonly note: Note,
    private readonly src: string,
  ) {
    this.copy = { data: note.data, syncVer: 0, steps: [], base: note.data };
  }

  get doc(): DocData {
    return this.copy.data as DocData;
  }

  receive(): void {
    const news = this.note.records.slice(this.copy.syncVer);
    if (news.length === 0) return;
    const { state, setAside } = takeInRecords(this.copy, news);
    this.copy = state;
    if (setAside) this.setAside.push(setAside.data);
  }

  send(): void {
    const { steps, syncVer } = this.copy;
    const isSent = this.note.records.slice(syncVer).some(({ src }) => src === this.src);
    if (steps.length === 0 || isSent) return;
    const data = composeOps(steps.map((step) => step.data as DocOp));
    const id = { src: this.src, seq: this.sentCount++ };
    this.copy = { ...this.copy, steps: data ? [{ data, ...id }] : [] };
    if (data) this.note.write(data, id, syncVer);
  }

  submit(op: DocOp): void {
    const { steps, base, data } = this.copy;
    this.copy = {
      ...this.copy,
      data: DocType.apply(this.doc, op),
      steps: [...steps, { data: op }],
      base: steps.length > 0 ? base : data,
    };
  }
}
