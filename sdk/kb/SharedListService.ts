import { isEqual } from "es-toolkit";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { TableName } from "../core/schema.ts";
import { type Cursor, type Cursors, type ExchangedList, LIST_CHANGED, type SharedList } from "./KbVersionEntity.ts";
import { mergeList, withArrived } from "./mergeList.ts";

/** How often an upload starts anew because another device came first. */
const MAX_TRIES = 5;

type Content<Value> = ReadonlyMap<string, Value>;

/** A list as the server has it. */
export interface ServerList<Value, Versions extends Cursors> {
  content: Content<Value>;
  versions: Versions;
}

/**
 * Base of the services for lists that travel whole, and that a user may change on several devices at once. From the
 * first change that is still to be sent, the list is also kept as the server last had it, and so the changes made here
 * can be told from those of other devices.
 */
export abstract class SharedListService<Value, Versions extends Cursors> extends BaseInjectClass {
  protected readonly versions = this.container.get("kb.version.service");
  protected abstract readonly table: SharedList;
  /** Of the texts in which the list travels. The first one marks a change made here. */
  protected abstract readonly cursors: readonly [Cursor, ...Cursor[]];

  protected abstract readContent(kbGuid: string): Promise<Content<Value>>;
  protected abstract writeContent(kbGuid: string, content: Content<Value>): Promise<void>;
  protected abstract download(kbGuid: string): Promise<ServerList<Value, Versions>>;
  /** @returns The new versions; nothing when the server's list no longer has the versions given. */
  protected abstract upload(kbGuid: string, list: ServerList<Value, Versions>): Promise<Versions | undefined>;

  protected merge(base: Content<Value>, mine: Content<Value>, theirs: Content<Value>): Content<Value> {
    return mergeList(base, mine, theirs);
  }

  /** Brings what other devices changed into the stored list. */
  protected async receive(kbGuid: string): Promise<ServerList<Value, Versions> & { unsent: boolean }> {
    const server = await this.download(kbGuid);
    return this.transaction(async () => {
      const mine = await this.readContent(kbGuid);
      const { received, sent } = (await this.readExchanged(kbGuid)) ?? { received: mine, sent: mine };
      const content = this.merge(withArrived(received, sent, server.content), mine, server.content);
      if (!isEqual(content, mine)) await this.writeContent(kbGuid, content);
      const unsent = !isEqual(content, server.content);
      await this.settle(kbGuid, server.versions, unsent && { received: server.content, sent: content });
      return { content, versions: server.versions, unsent };
    });
  }

  /** Sends the changes made here. One that is made while they travel waits for the next sync. */
  protected async send(kbGuid: string): Promise<void> {
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      const { content, versions, unsent } = await this.receive(kbGuid);
      if (!unsent) return;
      const newVersions = await this.upload(kbGuid, { content, versions });
      if (!newVersions) continue;
      return this.transaction(async () => {
        const changedAgain = !isEqual(await this.readContent(kbGuid), content);
        await this.settle(kbGuid, newVersions, changedAgain && { received: content, sent: content });
      });
    }
  }

  /** Called in the transaction of a change, before it. */
  protected async markChanged(kbGuid: string): Promise<void> {
    if (await this.readExchanged(kbGuid)) return;
    const content = await this.readContent(kbGuid);
    await this.settle(kbGuid, {}, { received: content, sent: content });
  }

  protected changeList<T>(kbGuid: string, change: () => Promise<T>, ...moreTables: TableName[]): Promise<T> {
    const action = async () => {
      await this.markChanged(kbGuid);
      return change();
    };
    return this.transaction(action, ...moreTables);
  }

  protected transaction<T>(action: () => Promise<T>, ...moreTables: TableName[]): Promise<T> {
    const database = this.container.get("common.repository");
    return database.executeInTransaction("rw", action, this.table, "kbVersions", ...moreTables);
  }

  /** Nothing when no change waits. Older releases marked a change without keeping the list: all of both sides stays. */
  private async readExchanged(kbGuid: string): Promise<ExchangedList<Value> | undefined> {
    const stored = await this.versions.getLocalKbVersion(kbGuid);
    if (!this.cursors.some((cursor) => stored[cursor] === LIST_CHANGED)) return undefined;
    const exchanged = stored.exchanged?.[this.table] as ExchangedList<Value> | undefined;
    return exchanged ?? { received: new Map(), sent: new Map() };
  }

  /** @param unsent False when no change waits any more. */
  private async settle(kbGuid: string, versions: Cursors, unsent: ExchangedList<Value> | false): Promise<void> {
    const { exchanged } = await this.versions.getLocalKbVersion(kbGuid);
    await this.versions.updateKbVersion(kbGuid, {
      ...(unsent ? { [this.cursors[0]]: LIST_CHANGED } : versions),
      exchanged: { ...exchanged, [this.table]: unsent || undefined },
    });
  }
}
