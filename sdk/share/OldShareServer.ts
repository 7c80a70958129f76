import { endpoints } from "../core/endpoints.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { ShareEntity } from "./ShareEntity.ts";

const NO_LINK_CODE = 3374;

export interface ShareOptions {
  friends?: string[];
  expireAt?: number | string | null;
  password?: string | null;
  readCountLimit?: number | null;
}

/** The public links of notes, which the account server hands out. */
export class OldShareServer extends ServerCalls {
  /** Nothing when the note has no link. */
  async getShare(kbGuid: string, docGuid: string): Promise<ShareEntity | undefined> {
    try {
      const urlParams = { kbGuid, docGuid };
      return ShareEntity.fromPlain(
        await this.http.request({ url: endpoints.share.shareGet, method: "GET", urlParams }),
      );
    } catch (error) {
      if (error instanceof OrvSdkError && error.code === NO_LINK_CODE) return undefined;
      throw error;
    }
  }

  async createOrUpdateShare(kbGuid: string, docGuid: string, options?: ShareOptions): Promise<ShareEntity> {
    const { friends = [], expireAt = null, password = null, readCountLimit = null } = options ?? {};
    const data = { kbGuid, docGuid, ...(options && { friends, expireAt, password, readCountLimit }) };
    return ShareEntity.fromPlain(
      await this.http.request({ url: endpoints.share.shareAdd, method: "POST", data, noLog: true }),
    );
  }

  async deleteShare(shareId: string): Promise<void> {
    await this.http.request({ url: endpoints.share.shareDel, method: "DELETE", urlParams: { shareId } });
  }
}
