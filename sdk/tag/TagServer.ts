/*
 * Fetches tags as entities, either all at once or a page from a version on, and uploads changed
 * ones. Nothing is stored here: TagService merges what arrives and marks what was sent.
 */
import { constants } from "../core/constants.ts";
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { TagEntity } from "./TagEntity.ts";

/** The knowledge server's calls about tags. */
export class TagServer extends ServerCalls {
  async getTags(kbGuid: string): Promise<TagEntity[]> {
    return TagEntity.fromPlainList(
      await this.http.request({ url: endpoints.ks.getAllTags, method: "GET", urlParams: { kbGuid } }),
    );
  }

  async getTagsByVersion(kbGuid: string, version: number, count: number): Promise<TagEntity[]> {
    const urlParams = { kbGuid, version, count };
    return TagEntity.fromPlainList(
      await this.http.request({ url: endpoints.ks.getTagsByVersion, method: "GET", urlParams }),
    );
  }

  async uploadTags(kbGuid: string, tags: TagEntity[]): Promise<void> {
    if (tags.length === 0) return;
    // The server calls the parent `parentTagGuid` and wants null for the top level, so both the
    // value and its name in `changedFields` are translated. A tag moved to the root goes up with
    // `parentTagGuid: null` and `changedFields: ["parentTagGuid"]`.
    const data = tags.map((tag) => ({
      ...tag.toPlain(),
      parentTagGuid: tag.parentGuid === constants.rootTagGuid ? null : tag.parentGuid,
      changedFields: tag.changedFields?.map((name) => (name === "parentGuid" ? "parentTagGuid" : name)),
    }));
    await this.http.request({ url: endpoints.ks.uploadTags, method: "POST", urlParams: { kbGuid }, data });
  }
}
