import { Logger } from "../../base/index.ts";
import { BaseInjectClass, OrvSdkError } from "../../sdk/index.ts";
import { LruCache } from "./LruCache.ts";

const MAX_TOKENS = 10_000;
const MAX_TOKEN_AGE_MS = 86_400_000;

/** What admits an editor to one note at the editing service. Never log it. */
export interface EditorAuth {
  /** The knowledge base's guid. */
  appId: string;
  /** The note's guid. */
  docId: string;
  userId: string;
  /** "w" may edit, "r" only read. */
  permission: string;
  token: string;
  displayName: string;
  avatarUrl: string;
  /** Only in records that a page has stored. */
  userData?: Record<string, unknown>;
}

/** The editor tokens of all pages. It lives in the user's container, so the next user never gets one of them. */
export class EditorTokens extends BaseInjectClass {
  private readonly cache = new LruCache<EditorAuth>(MAX_TOKENS, MAX_TOKEN_AGE_MS);
  private readonly outstanding = new Map<string, Promise<EditorAuth>>();

  /** Callers that ask for one note at the same time share one request. */
  async getToken(appId: string, docId: string, useCache = true): Promise<EditorAuth> {
    const key = keyOf({ appId, docId });
    const known = (useCache ? this.cache.get(key) : undefined) ?? this.outstanding.get(key);
    if (known) return known;
    const request = this.fetchToken(appId, docId).finally(() => this.outstanding.delete(key));
    this.outstanding.set(key, request);
    return request;
  }

  setTokenCache(auth: EditorAuth): void {
    this.cache.set(keyOf(auth), auth);
  }

  /** The knowledge server's own token record, never from the cache. */
  async getEditorToken(kbGuid: string, docGuid: string) {
    const kbs = this.container.get("kb.service");
    // A common template belongs to none of the user's knowledge bases, and is served with the personal one.
    const kb = (await kbs.getKb(kbGuid)) ?? (await kbs.getKb(this.account.kbGuid));
    OrvSdkError.assert(kb, `no kb: ${kbGuid}`);
    const container = this.context.getKbContainer(this.account, kb);
    container.get("common.logger").debug("get editor token", { class: "WorkerSdk" });
    return container.get("doc.service").getEditorToken(kbGuid, docGuid);
  }

  private async fetchToken(appId: string, docId: string): Promise<EditorAuth> {
    try {
      const { userId, editorPermission, editorToken, displayName, avatarUrl } = await this.getEditorToken(appId, docId);
      const auth = { appId, docId, userId, permission: editorPermission, token: editorToken, displayName, avatarUrl };
      this.setTokenCache(auth);
      return auth;
    } catch (err) {
      Logger.error("sw-getToken failed", { err });
      throw err;
    }
  }
}

function keyOf({ appId, docId }: Pick<EditorAuth, "appId" | "docId">): string {
  return `${appId}:${docId}`;
}
