/** The documents of co-edited notes and templates, as the editing service keeps them. */
interface DocumentStore {
  has(kbGuid: string, docGuid: string): boolean;
  /** The latest state, or undefined when there is no such document. */
  read(kbGuid: string, docGuid: string): unknown;
  /** When somebody has last written in it, in ms since 1970. */
  lastChange(kbGuid: string, docGuid: string): number;
  /** The guids of who has put the inline boxes of that type into the document, by the boxes' ids. */
  boxAuthors(kbGuid: string, docGuid: string, type: string, boxIds: string[]): Promise<Map<string, string>>;
  /** @param sourceGuid The note of the same knowledge base whose files the new document gets too. */
  create(kbGuid: string, docGuid: string, data: unknown, userGuid: string, sourceGuid?: string): Promise<void>;
  /** Called inside the transaction that deletes the note for good. */
  remove(kbGuid: string, docGuid: string): void;
}

/**
 * Where the rest of the server finds the editing service. That service needs notes and rights, and notes need its
 * documents, so it is handed in after both exist.
 */
export class Documents implements DocumentStore {
  private provided: DocumentStore | undefined;

  provide(store: DocumentStore): void {
    this.provided = store;
  }

  has(kbGuid: string, docGuid: string): boolean {
    return this.store.has(kbGuid, docGuid);
  }

  read(kbGuid: string, docGuid: string): unknown {
    return this.store.read(kbGuid, docGuid);
  }

  lastChange(kbGuid: string, docGuid: string): number {
    return this.store.lastChange(kbGuid, docGuid);
  }

  boxAuthors(kbGuid: string, docGuid: string, type: string, boxIds: string[]): Promise<Map<string, string>> {
    return this.store.boxAuthors(kbGuid, docGuid, type, boxIds);
  }

  create(kbGuid: string, docGuid: string, data: unknown, userGuid: string, sourceGuid?: string): Promise<void> {
    return this.store.create(kbGuid, docGuid, data, userGuid, sourceGuid);
  }

  remove(kbGuid: string, docGuid: string): void {
    this.store.remove(kbGuid, docGuid);
  }

  private get store(): DocumentStore {
    if (!this.provided) throw new Error("The editing service is not mounted.");
    return this.provided;
  }
}
