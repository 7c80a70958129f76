import { constants } from "../core/constants.ts";
import type { Container } from "../core/Container.ts";
import { KbScopedApi } from "../core/KbScopedApi.ts";
import { metrics } from "../core/metrics.ts";
import { buildTree } from "../folder/buildTree.ts";
import type { TagChanges, TagEntity } from "./TagEntity.ts";

/** The tags of one knowledge base, for pages. Each change is followed by a request for a sync. */
export class TagApi extends KbScopedApi {
  private readonly tags = this.container.get("tag.service");
  /** Whether the one download that precedes the first sync has been tried. */
  private synced = false;

  constructor(container: Container) {
    super(container);
    metrics("tag.api", this, "getTreeTags");
  }

  /** The tags below `parentGuid`, with `children` filled and counts that include the descendants. */
  async getTreeTags(parentGuid?: string): Promise<TagEntity[]> {
    const remote = this.neverSynced && !this.synced;
    this.synced ||= remote;
    return buildTree(await this.tags.getTags(this.kbGuid, remote), parentGuid || constants.rootTagGuid, {
      id: (tag) => tag.tagGuid,
      parentId: (tag) => tag.parentGuid,
      position: (tag) => tag.pos,
    });
  }

  async createTag(name: string, parentGuid?: string): Promise<TagEntity> {
    const tag = await this.tags.createTag(this.kbGuid, name, parentGuid);
    await this.requestSync();
    return tag;
  }

  async updateTag(tag: TagChanges): Promise<void> {
    await this.tags.updateTag(tag);
    await this.requestSync();
  }

  async sortTags(tags: TagChanges[]): Promise<void> {
    await this.tags.sortTags(this.kbGuid, tags);
    await this.requestSync();
  }

  async deleteTag({ kbGuid, tagGuid }: Pick<TagEntity, "kbGuid" | "tagGuid">): Promise<void> {
    await this.tags.deleteTag(kbGuid, tagGuid);
    await this.requestSync();
  }
}
