import { z } from "zod";
import { endpoints } from "../core/endpoints.ts";
import { field } from "../core/field.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { validate } from "../core/validate.ts";
import type { KbEntity } from "./KbEntity.ts";
import { KbVersionEntity } from "./KbVersionEntity.ts";

const versions = field.or(z.array(z.object({ key: z.string(), version: z.number() })), () => []);
const objectVersions = z.looseObject({ kbGuid: z.string() });
const listVersions = z.object({ kbGuid: z.string(), versions });

/** The servers' newest versions. Those of the lists that travel whole come by a call of their own. */
export class KbVersionServer extends ServerCalls {
  /** @param seen The highest version that this device knows: the server says when it has never been there. */
  async getKbVersions(seen: number): Promise<KbVersionEntity[]> {
    const [objects, lists] = await Promise.all([
      this.http.request({ url: endpoints.as.kbVersions, method: "GET", urlParams: { seen } }),
      this.http.request({ url: endpoints.as.kvVersions, method: "GET" }),
    ]);
    const merged = new Map(validate("KbVersionEntity", z.array(objectVersions), objects).map((kb) => [kb.kbGuid, kb]));
    for (const { kbGuid, versions } of validate("KbVersionEntity", z.array(listVersions), lists)) {
      merged.set(kbGuid, { ...merged.get(kbGuid), ...byKey(versions), kbGuid });
    }
    return KbVersionEntity.fromPlainList([...merged.values()]);
  }

  async getKbVersion({ kbGuid, kbServer }: KbEntity, seen: number): Promise<KbVersionEntity> {
    const [objects, lists] = await Promise.all([
      this.http.request({ url: endpoints.as.kbVersion, method: "GET", urlParams: { kbGuid, seen } }),
      this.http.request({ url: endpoints.ks.kvVersion, method: "GET", urlParams: { kbGuid }, baseURL: kbServer }),
    ]);
    return KbVersionEntity.fromPlain({
      ...validate("KbVersionEntity", objectVersions, objects),
      ...byKey(validate("KbVersionEntity", z.object({ versions }), lists).versions),
    });
  }
}

function byKey(list: z.output<typeof versions>): Record<string, number> {
  return Object.fromEntries(list.map(({ key, version }) => [key, version]));
}
