import { groupBy } from "es-toolkit";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { constants } from "../core/constants.ts";
import { GuidTools } from "../core/GuidTools.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { DeletedRepository } from "../deleted/DeletedRepository.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { TagEntity, type TagFields } from "./TagEntity.ts";
import { TagRepository } from "./TagRepository.ts";
import { TagServer } from "./TagServer.ts";

function unsentTag({ kbGuid, tagGuid, name, parentGuid, pos, version }: TagFields): TagEntity {
  return TagEntity.fromPlain({ kbGuid, tagGuid, name, parentGuid, pos, version, status: "localDataModified" });
}

/** A tag and all tags below it, the deepest first. */
function subtree(root: TagEntity, tags: TagEntity[]): TagEntity[] {
  const children = new Map(Object.entries(groupBy(tags, (tag) => tag.parentGuid)));
  const found = new Map([[root.tagGuid, root]]);
  // The loop also visits what it adds, and a circle of parents adds nothing new.
  for (const tagGuid of found.keys()) for (const child of children.get(tagGuid) ?? []) found.set(child.tagGuid, child);
  return [...found.values()].reverse();
}

/** The tags of one knowledge base. A change is stored here first; the sync worker uploads it. */
export class TagService extends BaseInjectClass {
  private readonly tags = this.container.get(TagRepository);
  private readonly docs = this.container.get(DocRepository);
  private readonly deletions = this.container.get(DeletedRepository);
  private readonly server = this.container.get(TagServer);
  private readonly db = this.container.get("common.repository");

  getTags(kbGuid: string, remote = false): Promise<TagEntity[]> {
    return remote ? this.getRemoteTags(kbGuid) : this.getLocalTags(kbGuid);
  }

  getLocalTags(kbGuid: string): Promise<TagEntity[]> {
    return this.tags.query({ kbGuid });
  }

  /** The server's tags replace the stored ones, but for the changes that are still to be sent. */
  async getRemoteTags(kbGuid: string): Promise<TagEntity[]> {
    const list = await this.server.getTags(kbGuid);
    const replace = async () => {
      const unsent = await this.tags.query({ kbGuid, status: "localDataModified" });
      await this.tags.reset(kbGuid, [...(await this.unchangedHere(list)), ...unsent]);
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
  async uploadTags(kbGuid: string): Promise<void> {
    const sent = await this.tags.query({ kbGuid, status: "localDataModified" });
    if (sent.length === 0) return;
    await this.server.uploadTags(kbGuid, sent);
    await this.tags.transaction(async () => {
      const unchanged = (await this.tags.getStored(sent)).filter((stored, index): stored is TagEntity => {
        const tag = sent[index];
        return stored?.name === tag?.name && stored?.parentGuid === tag?.parentGuid && stored?.pos === tag?.pos;
      });
      for (const tag of unchanged) tag.status = "normal";
      await this.tags.putDirect(unchanged);
    });
  }

  /** Stores one page of the server's tags, except those with an unsent change, and gives the whole page. */
  async downloadTags(kbGuid: string, version: number, count: number): Promise<TagEntity[]> {
    const page = await this.server.getTagsByVersion(kbGuid, version, count);
    await this.db.executeInTransaction(
      "rw",
      async () => this.tags.put(await this.unchangedHere(page)),
      "tags",
      "deleted",
    );
    return page;
  }

  async createTag(kbGuid: string, name: string, parentGuid = ""): Promise<TagEntity> {
    this.checkSuper();
    const tag = unsentTag({ kbGuid, tagGuid: GuidTools.gen(), name, parentGuid, pos: Date.now(), version: -1 });
    await this.tags.put(tag);
    return tag;
  }

  async updateTag(tag: TagFields): Promise<void> {
    this.checkSuper();
    await this.tags.put(unsentTag(tag));
  }

  /** Stores the tags with their new places. Others stay: a sync may have brought them since the page read its list. */
  async sortTags(kbGuid: string, tags: TagFields[]): Promise<void> {
    await this.tags.put(tags.filter((tag) => tag.kbGuid === kbGuid).map(unsentTag));
  }

  /** Deletes the tag with its descendants and takes them off their notes, all or nothing. */
  async deleteTag(kbGuid: string, tagGuid: string): Promise<void> {
    this.checkSuper();
    const remove = async () => {
      const root = await this.tags.get(kbGuid, tagGuid);
      if (!root) return;
      const doomed = subtree(root, await this.tags.query({ kbGuid }));
      const guids = new Set(doomed.map((tag) => tag.tagGuid));
      const docs = (await this.docs.query({ kbGuid })).filter((doc) => doc.tagGuids.some((guid) => guids.has(guid)));
      for (const doc of docs) {
        doc.setInfo({ tags: doc.tagGuids.filter((guid) => !guids.has(guid)).join(",") });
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

  /** Of the server's tags, those that have been neither changed nor deleted here, and are not older than ours. */
  private async unchangedHere(serverTags: TagEntity[]): Promise<TagEntity[]> {
    const stored = await this.tags.getStored(serverTags);
    const deleted = await this.deletions.getMany(serverTags.map(({ kbGuid, tagGuid }) => [kbGuid, tagGuid]));
    return serverTags.filter(({ version }, index) => {
      const tag = stored[index];
      return (!tag || (tag.status !== "localDataModified" && tag.version <= version)) && !deleted[index];
    });
  }

  private checkSuper(): void {
    if (!this.kb.isSuper) throw OrvSdkError.forbid("not super, can not operate tag");
  }
}
