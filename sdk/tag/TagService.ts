import { groupBy, pick } from "es-toolkit";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { constants } from "../core/constants.ts";
import { GuidTools } from "../core/GuidTools.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { DeletedRepository } from "../deleted/DeletedRepository.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { RefusedUploads } from "../doc/RefusedUploads.ts";
import type { SendNotice } from "../doc/syncCallbacks.ts";
import { uploadTogether } from "../doc/uploadEach.ts";
import { settleParents } from "./settleParents.ts";
import { TAG_FIELDS, type TagChanges, TagEntity } from "./TagEntity.ts";
import { TagRepository } from "./TagRepository.ts";
import { TagServer } from "./TagServer.ts";

/** The stored tag with the changes, which are to be sent. */
function changeTag(stored: TagEntity, changes: TagChanges): TagEntity {
  const tag = TagEntity.fromPlain(
    Object.assign({}, stored, pick(changes, TAG_FIELDS), { status: "localDataModified" }),
  );
  const changed = TAG_FIELDS.filter((name) => tag[name] !== stored[name]);
  if (changed.length === 0) return stored;
  const earlier = stored.status === "normal" ? [] : stored.changedFields;
  tag.changedFields = earlier && [...new Set([...earlier, ...changed])];
  return tag;
}

/** The server's tag, with what was changed here and is still to be sent. */
function withUnsent(server: TagEntity, stored: TagEntity | undefined): TagEntity {
  if (stored?.status !== "localDataModified") return server;
  const { changedFields } = stored;
  if (!changedFields) return stored;
  return Object.assign(server, pick(stored, [...changedFields, "changedFields", "status"]));
}

/** A tag and all tags below it, the deepest first. */
function subtree(root: TagEntity, tags: TagEntity[]): TagEntity[] {
  const children = new Map(Object.entries(groupBy(tags, (tag) => tag.parentGuid)));
  const found = new Map([[root.tagGuid, root]]);
  // The loop also visits what it adds.
  for (const tagGuid of found.keys()) for (const child of children.get(tagGuid) ?? []) found.set(child.tagGuid, child);
  return [...found.values()].reverse();
}

/** The tags of one knowledge base. A change is stored here first; the sync worker uploads it. */
export class TagService extends BaseInjectClass {
  private readonly tags = this.container.get(TagRepository);
  private readonly docs = this.container.get(DocRepository);
  private readonly deletions = this.container.get(DeletedRepository);
  private readonly server = this.container.get(TagServer);
  private readonly refusals = this.container.get(RefusedUploads);
  private readonly db = this.container.get("common.repository");

  /** The tags as a tree shows them. */
  async getTags(kbGuid: string, remote = false): Promise<TagEntity[]> {
    return settleParents(await (remote ? this.getRemoteTags(kbGuid) : this.getLocalTags(kbGuid)));
  }

  getLocalTags(kbGuid: string): Promise<TagEntity[]> {
    return this.tags.query({ kbGuid });
  }

  /** The server's tags replace the stored ones, but for the changes that are still to be sent. */
  async getRemoteTags(kbGuid: string): Promise<TagEntity[]> {
    const list = await this.server.getTags(kbGuid);
    const replace = async () => {
      const unsent = await this.tags.query({ kbGuid, status: "localDataModified" });
      const merged = await this.merge(list);
      const isListed = new Set(merged.map((tag) => tag.tagGuid));
      await this.tags.reset(kbGuid, [...merged, ...unsent.filter((tag) => !isListed.has(tag.tagGuid))]);
      return this.tags.query({ kbGuid });
    };
    return this.db.executeInTransaction("rw", replace, "tags", "deleted");
  }

  getTag(kbGuid: string, tagGuid: string): Promise<TagEntity | undefined> {
    return this.tags.get(kbGuid, tagGuid);
  }

  getChildTags(kbGuid: string, parentGuid?: string): Promise<TagEntity[]> {
    return this.tags.query({ kbGuid, parentGuid: parentGuid || constants.rootTagGuid });
  }

  /** A tag that was changed again while the request ran stays unsent. */
  async uploadTags(kbGuid: string, send: SendNotice): Promise<void> {
    await uploadTogether(
      await this.tags.query({ kbGuid, status: "localDataModified" }),
      (part) => this.upload(kbGuid, part),
      (tag, error) =>
        this.refusals.skip(error, { kind: "tag", note: { kbGuid }, guid: tag.tagGuid, title: tag.name }, send),
    );
  }

  private async upload(kbGuid: string, sent: TagEntity[]): Promise<void> {
    await this.server.uploadTags(kbGuid, sent);
    await this.tags.transaction(async () => {
      const stored = (await this.tags.getStored(sent)).flatMap((tag, index) => {
        if (!tag) return [];
        const changed = TAG_FIELDS.filter((name) => tag[name] !== sent[index]?.[name]);
        tag.changedFields = changed.length > 0 ? changed : undefined;
        if (!tag.changedFields) tag.status = "normal";
        return tag;
      });
      await this.tags.putDirect(stored);
    });
  }

  /** Stores one page of the server's tags, except for unsent changes, and gives the page. */
  async downloadTags(kbGuid: string, version: number, count: number): Promise<TagEntity[]> {
    const page = await this.server.getTagsByVersion(kbGuid, version, count);
    await this.db.executeInTransaction("rw", async () => this.tags.put(await this.merge(page)), "tags", "deleted");
    return page;
  }

  async createTag(kbGuid: string, name: string, parentGuid = ""): Promise<TagEntity> {
    this.checkSuper();
    const fields = { kbGuid, tagGuid: GuidTools.gen(), name, parentGuid, pos: Date.now(), status: "localDataModified" };
    const tag = TagEntity.fromPlain(fields);
    await this.tags.put(tag);
    return tag;
  }

  async updateTag(tag: TagChanges): Promise<void> {
    this.checkSuper();
    await this.change([tag]);
  }

  /** Stores the tags' new places. */
  sortTags(kbGuid: string, tags: TagChanges[]): Promise<void> {
    return this.change(tags.filter((tag) => tag.kbGuid === kbGuid));
  }

  /** One that is gone meanwhile stays gone. */
  private change(tags: TagChanges[]): Promise<void> {
    return this.tags.transaction(async () => {
      const stored = await this.tags.getStored(tags);
      const changed = tags.flatMap((tag, index) => (stored[index] ? changeTag(stored[index], tag) : []));
      await this.tags.putDirect(changed);
    });
  }

  /** Deletes the tag with its descendants and takes them off their notes, all or nothing. */
  async deleteTag(kbGuid: string, tagGuid: string): Promise<void> {
    this.checkSuper();
    const remove = async () => {
      const root = await this.tags.get(kbGuid, tagGuid);
      if (!root) return;
      const doomed = subtree(root, await this.getTags(kbGuid));
      const guids = new Set(doomed.map((tag) => tag.tagGuid));
      const docs = (await this.docs.query({ kbGuid })).filter((doc) => doc.tagGuids.some((guid) => guids.has(guid)));
      for (const doc of docs) {
        doc.setInfo(this.kb, { tags: doc.tagGuids.filter((guid) => !guids.has(guid)).join(",") });
        doc.infoChanged();
      }
      await this.docs.putDirect(docs);
      await this.tags.bulkDelete(doomed);
      await this.container.get("deleted.service").logDeleteTag(doomed);
    };
    await this.db.executeInTransaction("rw", remove, "deleted", "docs", "tags");
  }

  /** For a deletion that the server reports: nothing is checked or logged. */
  deleteTagWithoutSideEffect(kbGuid: string, tagGuid: string): Promise<void> {
    return this.tags.delete(kbGuid, tagGuid);
  }

  /** Counts the notes of every tag anew. */
  async recount(kbGuid: string): Promise<void> {
    const counts = await this.docs.countByTag(kbGuid);
    await this.tags.transaction(async () => {
      const changed = (await this.tags.query({ kbGuid })).filter(
        (tag) => tag.noteCount !== (counts.get(tag.tagGuid) ?? 0),
      );
      for (const tag of changed) tag.noteCount = counts.get(tag.tagGuid) ?? 0;
      await this.tags.putDirect(changed);
    });
  }

  /** The server's tags as they are to be stored. Those that were deleted here are left out. */
  private async merge(serverTags: TagEntity[]): Promise<TagEntity[]> {
    const stored = await this.tags.getStored(serverTags);
    const deleted = await this.deletions.getMany(serverTags.map(({ kbGuid, tagGuid }) => [kbGuid, tagGuid]));
    return serverTags.flatMap((server, index) => {
      const tag = stored[index];
      if (deleted[index]) return [];
      // A slow answer that a newer one has overtaken.
      return tag && tag.version > server.version ? tag : withUnsent(server, tag);
    });
  }

  private checkSuper(): void {
    if (!this.kb.isSuper) throw OrvSdkError.forbid("not super, can not operate tag");
  }
}
