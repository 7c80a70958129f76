import { mediaTypeOf } from "../../base/index.ts";
import type { Container } from "../core/Container.ts";
import type { DataRow, NewData } from "./DataEntity.ts";

const CACHE_NAME = "orv-note-resource";
/** Only a name space for the keys: nothing is ever requested from this address. */
const KEY_PREFIX = "http://orvella.localhost/note/resources";

type DataKey = Pick<DataRow, "kbGuid" | "docGuid" | "dataId">;

function addressOf({ kbGuid, docGuid, dataId }: DataKey): string {
  // Names come from other people. Unescaped, "#", "?" or "../" would make two objects share one key.
  const segment = (name: string) => encodeURIComponent(name).replace(/^\.\.?$/, "$&%00");
  return [KEY_PREFIX, segment(kbGuid), segment(docGuid), segment(dataId)].join("/");
}

/** The bytes of all data objects, kept in the response cache so that the table's rows stay small. */
export class ResourceCache {
  private opened?: Promise<Cache>;

  constructor(private readonly container: Container) {}

  async get(key: DataKey): Promise<Blob | undefined> {
    const response = await (await this.open()).match(addressOf(key));
    return response?.blob();
  }

  async bulkPut(objects: NewData[]): Promise<void> {
    const cache = await this.open();
    for (const object of objects) {
      const headers = { "Content-Type": mediaTypeOf(object.dataId) || "image/*" };
      await cache.put(addressOf(object), new Response(object.data, { headers }));
    }
  }

  async bulkDel(keys: DataKey[]): Promise<void> {
    const cache = await this.open();
    await Promise.all(keys.map((key) => cache.delete(addressOf(key))));
  }

  private open(): Promise<Cache> {
    return (this.opened ??= this.container.context.platform.caches.open(CACHE_NAME));
  }
}
