import { Dexie, type DexieOptions, type Table } from "dexie";
import { guidOf, readDistinctKeys } from "../../../../base/index.ts";
import type { DocData } from "../../../../commons/index.ts";
import type { DataChange } from "./merge.ts";
import { linesOf, setAside, type SetAside } from "./setAside.ts";
import { creationOf, type Step } from "./steps.ts";

/** Row of the table "docs". The application's index of block references reads it too. */
interface DocRow {
  /** See `toCopyId`. */
  id: string;
  /** `syncVer` plus the number of operation rows. */
  ver: number;
  /** The service's version from which the operation rows lead to `data`; 0 when it has never seen the document. */
  syncVer: number;
  /** The fingerprint of the service's document at that version, where `data` isn't that document. */
  baseMark?: string;
  /** The JSON text as UTF-8; a document that was only created holds the record itself. */
  data: ArrayBuffer | Uint8Array | DocData;
  mtime: number;
  /** Counts the writes of this row, so that a page notices those of other pages. 0 when absent. */
  revision?: number;
  /** How the last writes changed `data`, oldest first, as far back as an open page has yet to look. */
  changes?: DataChange[];
  /**
   * The document is what the copy `from` gave up, and no note has it yet. The application makes one under the guid in
   * `id`, and takes this field away.
   */
  setAside?: { from: string; reason: string };
}

/** Row of the table "ops": an unconfirmed write that applies to version `ver`. */
interface OpRow extends Step {
  id: string;
  ver: number;
}

/**
 * Each user of a device has a copy of their own, so that nobody sees, sends or loses another's unconfirmed edits. A host
 * that knows of no users has one copy without an owner.
 */
export function toCopyId(appId: string, docId: string, owner?: string): string {
  return owner ? `${appId}:${docId}:${owner}` : `${appId}:${docId}`;
}

/** The id that the same document has without an owner. */
export function toUnownedId(copyId: string): string {
  return copyId.split(":", 2).join(":");
}

/**
 * In the same knowledge base, and of the same owner. Each of a person's devices may have to set the same text aside, and
 * they are to make one note of it.
 */
function toSetAsideId(from: string, data: DocData): string {
  const [appId = "", , owner] = from.split(":");
  return toCopyId(appId, guidOf([from, ...linesOf(data)].join("\n")), owner);
}

/** Null when what is stored is not a document. */
export function decodeDocData(data: DocRow["data"]): DocData | null {
  try {
    const doc = "blocks" in data ? data : (JSON.parse(new TextDecoder().decode(data)) as DocData | null);
    return Array.isArray(doc?.blocks) ? doc : null;
  } catch {
    return null;
  }
}

/** The documents opened or created on this device, each with the writes that the service has not confirmed. */
export class OfflineDb {
  private readonly db: Dexie;
  private readonly docs: Table<DocRow, string>;
  private readonly ops: Table<OpRow, [string, number]>;

  constructor(options: DexieOptions = {}) {
    // Strict: a write counts only once it would survive a power cut.
    this.db = new Dexie("orv-editor-ot", { chromeTransactionDurability: "strict", ...options });
    this.db.version(1).stores({ docs: "id", ops: "[id+ver], id" });
    this.docs = this.db.table("docs");
    this.ops = this.db.table("ops");
  }

  /** Rejects, and changes nothing, when there is a document of this id. */
  async createDoc(id: string, data: DocData, extra?: Pick<DocRow, "setAside">): Promise<void> {
    const creation = creationOf(data);
    await this.db.transaction("rw", this.docs, this.ops, async () => {
      await this.docs.add({ id, ver: 1, syncVer: 0, data: creation.create.data, mtime: Date.now(), ...extra });
      await this.ops.add({ id, ver: 0, data: creation });
    });
  }

  /** Those that wait for a note of their own. */
  async getSetAside(): Promise<DocRow[]> {
    // They are all unconfirmed, which spares reading every document of the device.
    const ids = await readDistinctKeys(this.ops, "id");
    return (await this.docs.bulkGet(ids)).filter((row) => row?.setAside !== undefined) as DocRow[];
  }

  /** A note has been made for it: from now on it is like any document that was created here. */
  releaseSetAside(from: string, to: string, data: DocData): Promise<void> {
    return this.db.transaction("rw", this.docs, this.ops, async () => {
      await this.remove(from);
      await this.createMissingDoc(to, data);
    });
  }

  /** Its writer doesn't need it any more. */
  dropSetAside(id: string): Promise<void> {
    return this.db.transaction("rw", this.docs, this.ops, () => this.remove(id));
  }

  /** Sets aside what the service has not confirmed, and forgets the document. */
  giveUp(id: string, reason: string): Promise<void> {
    return this.db.transaction("rw", this.docs, this.ops, async () => {
      const [row, steps] = await Promise.all([this.docs.get(id), this.getOps(id)]);
      const given = row && setAside(decodeDocData(row.data), null, reason, steps);
      if (given) await this.setAside(id, given);
      await this.remove(id);
    });
  }

  getDoc(id: string): Promise<DocRow | undefined> {
    return this.docs.get(id);
  }

  /** In ascending `ver`. */
  getOps(id: string): Promise<OpRow[]> {
    return this.opsFrom(id, -Infinity).toArray();
  }

  /**
   * Writes the snapshot and its operation rows as one, together with what they no longer hold. The first
   * `unchangedRows` of them are stored already.
   */
  async updateDoc(
    doc: DocRow,
    steps: readonly Step[],
    unchangedRows: number,
    setAside: readonly SetAside[] = [],
  ): Promise<void> {
    const { id, syncVer } = doc;
    const rows = steps
      .slice(unchangedRows)
      .map((step, index) => ({ ...step, id, ver: syncVer + unchangedRows + index }));
    await this.db.transaction("rw", this.docs, this.ops, async () => {
      await this.opsFrom(id, unchangedRows > 0 ? syncVer + unchangedRows : -Infinity).delete();
      await Promise.all([this.ops.bulkAdd(rows), this.docs.put(doc)]);
      for (const given of setAside) await this.setAside(id, given);
    });
  }

  setAside(from: string, { data, reason }: SetAside): Promise<void> {
    return this.createMissingDoc(toSetAsideId(from, data), data, { setAside: { from, reason } });
  }

  /** Gives a document and its operation rows another id, unless that one is taken. Tells whether it did. */
  async moveDoc(from: string, to: string): Promise<boolean> {
    // Nearly always there is nothing to move, and a read waits for nobody's write to be flushed.
    if ((await this.docs.where("id").equals(from).count()) === 0) return false;
    return this.db.transaction("rw", this.docs, this.ops, async () => {
      const [doc, taken, rows] = await Promise.all([this.docs.get(from), this.docs.get(to), this.getOps(from)]);
      if (!doc || taken) return false;
      await Promise.all([
        this.docs.add({ ...doc, id: to }),
        this.ops.bulkAdd(rows.map((row) => ({ ...row, id: to }))),
        this.remove(from),
      ]);
      return true;
    });
  }

  destroy(): void {
    this.db.close();
  }

  /** The same text may have been set aside before, here or on another device. */
  private createMissingDoc(...[id, ...content]: Parameters<OfflineDb["createDoc"]>): Promise<void> {
    return this.db.transaction("rw", this.docs, this.ops, async () => {
      if (!(await this.docs.get(id))) await this.createDoc(id, ...content);
    });
  }

  private async remove(id: string): Promise<void> {
    await Promise.all([this.docs.delete(id), this.opsFrom(id, -Infinity).delete()]);
  }

  private opsFrom(id: string, ver: number) {
    return this.ops.where("[id+ver]").between([id, ver], [id, Infinity]);
  }
}
