import { createLocalLocks, type DocStore, type PageHost } from "../PageHost.ts";

type DocRow = NonNullable<Awaited<ReturnType<DocStore["getDoc"]>>>;
type OpRow = Awaited<ReturnType<DocStore["getOps"]>>[number];

/** Holds documents for as long as the page is open. Only what is set aside still goes to the disk. */
class MemoryDb implements DocStore {
  readonly isInMemory = true;
  private readonly docs = new Map<string, DocRow>();
  private ops: OpRow[] = [];

  constructor(private readonly disk: DocStore) {}

  getDoc(id: string): Promise<DocRow | undefined> {
    return Promise.resolve(this.docs.get(id));
  }

  getOps(): Promise<OpRow[]> {
    return Promise.resolve(this.ops);
  }

  async updateDoc(...[doc, steps, , setAside = []]: Parameters<DocStore["updateDoc"]>): Promise<void> {
    for (const given of setAside) await this.setAside(doc.id, given);
    this.docs.set(doc.id, doc);
    this.ops = steps.map((step, index) => ({ ...step, id: doc.id, ver: doc.syncVer + index }));
  }

  moveDoc(): Promise<boolean> {
    return Promise.resolve(false);
  }

  setAside(...args: Parameters<DocStore["setAside"]>): Promise<void> {
    return this.disk.setAside(...args);
  }

  destroy(): void {
    this.disk.destroy();
  }
}

/** For a page that the offline database refuses, or that waits in vain for its turn: it works as a device of its own. */
export function withoutDisk(host: PageHost): PageHost {
  return {
    ...host,
    locks: createLocalLocks(),
    openDb: () => new MemoryDb(host.openDb()),
    openSignal: () => ({ send() {}, close() {} }),
    leftSteps: { ...host.leftSteps, find: () => [] },
  };
}
