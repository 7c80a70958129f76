import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { UserTemplateEntity } from "./UserTemplateEntity.ts";

const url = endpoints.as.userTemplates;

/** The user's stars and times of last use. They live on the account server only. */
export class UserTemplateService extends ServerCalls {
  /** @param withCommon Put the marks on common templates first; these belong to no knowledge base. */
  async getUserTemplates(kbGuid: string, withCommon = true): Promise<UserTemplateEntity[]> {
    return [...(withCommon ? await this.getMarks("") : []), ...(kbGuid ? await this.getMarks(kbGuid) : [])];
  }

  /** The server takes the knowledge base from the body; the path's placeholder stays unfilled. */
  starTemplate(kbGuid: string, templateGuid: string, isStar: boolean, docGuid?: string | null): Promise<unknown> {
    return this.http.request({ url, method: "PUT", data: { kbGuid, templateGuid, isStar, docGuid } });
  }

  updateTemplateUsedDate(
    kbGuid: string,
    templateGuid: string,
    lastUsed: number,
    docGuid?: string | null,
  ): Promise<unknown> {
    return this.http.request({
      url,
      method: "POST",
      urlParams: { kbGuid },
      data: { kbGuid, templateGuid, docGuid, lastUsed },
    });
  }

  private async getMarks(kbGuid: string): Promise<UserTemplateEntity[]> {
    const list = await this.http.request({ url, method: "GET", urlParams: { kbGuid } });
    return Array.isArray(list) ? UserTemplateEntity.fromPlainList(list) : [];
  }
}
