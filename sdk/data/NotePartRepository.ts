import type { Collection, IndexableType } from "dexie";
import { Repository } from "../core/Repository.ts";
import type { NoteKey } from "./DataEntity.ts";

/** A table whose rows each belong to one note. */
export abstract class NotePartRepository<Row extends NoteKey> extends Repository<
  Row,
  [kbGuid: string, docGuid: string, id: string]
> {
  /** The rows of many notes in one read. */
  queryNotes(notes: NoteKey[]): Promise<Row[]> {
    return this.ofNotes(notes).toArray();
  }

  protected ofNotes(notes: NoteKey[]): Collection<Row, IndexableType> {
    return this.table.where("[kbGuid+docGuid]").anyOf(notes.map((note) => [note.kbGuid, note.docGuid]));
  }
}
