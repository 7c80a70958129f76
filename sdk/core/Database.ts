import type { Dexie } from "dexie";
import type { Container } from "./Container.ts";
import type { TableName } from "./schema.ts";

/** The local database behind a container. A knowledge base shares the database of its user. */
export class Database {
  readonly connection: Dexie;

  constructor({ context, owner, id }: Container) {
    this.connection = context.getDatabase(owner.userGuid ? `orv-${owner.userGuid}` : id);
  }

  /** The action must await only the database: any other wait ends the transaction early. */
  executeInTransaction<T>(mode: "r" | "rw", action: () => Promise<T>, ...tables: TableName[]): Promise<T> {
    // Dexie follows a transaction across `await` only when the function that it is handed is itself `async`.
    return this.connection.transaction(mode, tables, async () => await action());
  }
}
