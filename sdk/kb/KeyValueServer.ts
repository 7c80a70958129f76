import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";

/** Base of the calls for lists that travel whole, as one text of a knowledge base's key-value store. */
export abstract class KeyValueServer extends ServerCalls {
  /** Whether the list belongs to the personal knowledge base, whatever container asks. */
  protected abstract readonly useDefaultKbServer: boolean;

  /** "" when there is none. */
  protected async readValue(kbGuid: string, key: string): Promise<string> {
    const answer = await this.http.request<{ value?: string | null } | null>({
      ...this.entry(kbGuid, key),
      method: "GET",
    });
    return answer?.value ?? "";
  }

  /** @returns The entry's new version. */
  protected writeValue(kbGuid: string, key: string, value: string): Promise<number> {
    return this.http.request({ ...this.entry(kbGuid, key), method: "PUT", data: { key, value } });
  }

  private entry(kbGuid: string, key: string) {
    return { url: endpoints.ks.kvValue, urlParams: { kbGuid, key }, useDefaultKbServer: this.useDefaultKbServer };
  }
}
