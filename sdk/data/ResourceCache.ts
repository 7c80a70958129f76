import { mediaTypeOf } from "../../base/index.ts";
import type { Container } from "../core/Container.ts";
import { GuidTools } from "../core/GuidTools.ts";
import type { DataRow, NewData } from "./DataEntity.ts";

/** Of each user. Earlier releases kept the bytes of all users of a device together, under this very name. */
const CACHE_NAME = "orv-note-resource";
/** Only a name space for the keys: nothing is ever requested from this address. */
const KEY_PREFIX = "http://orvella.localhost/note/resources";
/** Bytes are written before the row that names them. */
const LONGEST_WRITE_MS = 60_000;

type DataKey = Pick<DataRow, "kbGuid" | "docGuid" | "dataId">;

function addressOf({ kbGuid, docGuid, dataId }: DataKey): string {
  // Names come from other people. Unescaped, "#", "?" or "../" would make two objects share one key.
  const segment = (name: string) => encodeURIComponent(name).replace(/^\.\.?$/, "$&%00");
  return [KEY_PREFIX, segment(kbGuid), segment(docGuid), segment(dataId)].join("/");
}

/** The bytes of the user's data objects, kept in the response cache so that the table's rows stay small. */
export class ResourceCache {
  private readonly opened = new Map<string, Promise<Cache>>();

  constructor(private readonly container: Container) {}

  /** No two writes share a key, so that one which fails leaves the older bytes as they were. */
  newKey(object: DataKey): string {
    return `${addressOf(object)}?${Date.now()}-${GuidTools.gen()}`;
  }

  async get(key: string): Promise<Blob | undefined> {
    return (await (await this.open()).match(key))?.blob();
  }

  async put(key: string, { dataId, data }: Pick<NewData, "dataId" | "data">): Promise<void> {
    const headers = { "Content-Type": mediaTypeOf(dataId) || "image/*" };
    await (await this.open()).put(key, new Response(data, { headers }));
  }

  async bulkDel(keys: string[]): Promise<void> {
    const cache = await this.open();
    await Promise.all(keys.map((key) => cache.delete(key)));
  }

  /** The keys that some row should name by now. */
  async settledKeys(): Promise<string[]> {
    const keys = (await (await this.open()).keys()).map(({ url }) => url);
    return keys.filter((key) => Math.abs(Date.now() - Number.parseInt(key.split("?")[1] ?? "", 10)) > LONGEST_WRITE_MS);
  }

  async getShared(object: DataKey): Promise<Blob | undefined> {
    return (await (await this.openShared()).match(addressOf(object)))?.blob();
  }

  async delShared(object: DataKey): Promise<void> {
    await (await this.openShared()).delete(addressOf(object));
  }

  private open(): Promise<Cache> {
    return this.openCache(`${CACHE_NAME}-${this.container.owner.userGuid}`);
  }

  private openShared(): Promise<Cache> {
    return this.openCache(CACHE_NAME);
  }

  private openCache(name: string): Promise<Cache> {
    const opened = this.opened.get(name) ?? this.container.context.platform.caches.open(name);
    this.opened.set(name, opened);
    return opened;
  }
}
