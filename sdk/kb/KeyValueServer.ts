import { endpoints } from "../core/endpoints.ts";
import { OrvSdkError, ServerExtern } from "../core/OrvSdkError.ts";
import { ServerCalls } from "../core/ServerCalls.ts";

interface Entry {
  /** "" when there is none. */
  value: string;
  version: number;
}

/** Base of the calls for lists that travel whole, as texts of a knowledge base's key-value store. */
export abstract class KeyValueServer extends ServerCalls {
  /** Whether the list belongs to the personal knowledge base, whatever container asks. */
  protected abstract readonly useDefaultKbServer: boolean;

  protected async readValue(kbGuid: string, key: string): Promise<Entry> {
    const answer = await this.http.request<Partial<Record<keyof Entry, unknown>> | null>({
      ...this.entry(kbGuid, key),
      method: "GET",
    });
    const { value, version } = answer ?? {};
    return { value: typeof value === "string" ? value : "", version: typeof version === "number" ? version : 0 };
  }

  /**
   * @param version The version that the new value was made from.
   * @returns The entry's new version; nothing when another device has written a value since then.
   */
  protected async writeValue(kbGuid: string, key: string, { value, version }: Entry): Promise<number | undefined> {
    const data = { key, value, version };
    try {
      return await this.http.request<number>({ ...this.entry(kbGuid, key), method: "PUT", data });
    } catch (error) {
      if (error instanceof OrvSdkError && error.extern === ServerExtern.ValueChanged) return undefined;
      throw error;
    }
  }

  private entry(kbGuid: string, key: string) {
    return { url: endpoints.ks.kvValue, urlParams: { kbGuid, key }, useDefaultKbServer: this.useDefaultKbServer };
  }
}
