import { union } from "es-toolkit";
import { makeAutoObservable, observable, observableRef, runInAction, when } from "mobx";
import { z } from "zod";
import { Locker } from "../../../base/index.ts";
import { constants, type FolderEntity, type KbServices, type TagEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { categoryIdOf, ROOT_FOLDER, ROOT_TAG_ITEM_ID, SELECTED_CATEGORY_KEY } from "../categoryItem.ts";
import {
  findFolder,
  locationChain,
  nearestLocation,
  relocate,
  type Relocation,
  withDescendants,
} from "../folders/folderTree.ts";
import type { NoticeHandlers, StoreSlice } from "../StoreSlice.ts";

const storedCategory = z.object({ type: z.string(), id: z.string() });

/** The folders and the tags of the current knowledge base, and which of them are open. Lists are replaced whole. */
export class TreesSlice implements StoreSlice {
  folders: readonly FolderEntity[] = [];
  expandedFolders: readonly string[] = [];
  tags: readonly TagEntity[] = [];
  expandedTags: readonly string[] = [];
  /** Every tag seen for this user, of any knowledge base: open notes of other bases show theirs too. */
  readonly tagsMap = observable.map<string, TagEntity>(undefined, { deep: false });
  /** The knowledge bases whose tags have entered `tagsMap`. */
  readonly cacheTagKbs = new Set<string>();

  /** Keeps an older read of a tree from replacing a newer one. */
  private readonly reads = new Locker();

  constructor(private readonly store: AppStore) {
    makeAutoObservable<this, "reads">(
      this,
      {
        folders: observableRef,
        expandedFolders: observableRef,
        tags: observableRef,
        expandedTags: observableRef,
        tagsMap: false,
        reads: false,
      },
      { autoBind: true },
    );
  }

  setFolders(folders: readonly FolderEntity[]): void {
    this.folders = folders;
  }

  /** Reads the folders again. The selection doesn't stay on a folder that is gone, where a new note would bring it back. */
  async refreshFolders(): Promise<void> {
    const { kb } = this.store;
    if (kb) await this.reads.run(() => this.readFolders(kb));
  }

  /**
   * Runs the write that gives a folder a new location; the open and the selected folders follow it. No read comes in
   * between, since it would take the folder for gone.
   */
  async relocateFolder(relocation: Relocation, write: () => Promise<unknown>): Promise<void> {
    const kb = this.store.requireKb();
    await this.reads.run(async () => {
      await write();
      await this.readFolders(kb, relocation);
    });
  }

  getRootFolder(location: string): FolderEntity | null {
    return this.folders.findLast((folder) => folder.location === location) ?? null;
  }

  getFolder(location: string): FolderEntity | null {
    return findFolder(this.folders, location);
  }

  setExpandedFolders(locations: readonly string[], merge = false): void {
    this.expandedFolders = merge ? union(this.expandedFolders, locations) : locations;
  }

  setTags(tags: readonly TagEntity[]): void {
    this.tags = tags;
    this.updateTagsMap(tags);
  }

  updateTagsMap(tags: readonly TagEntity[]): void {
    for (const tag of withDescendants(tags)) {
      this.cacheTagKbs.add(tag.kbGuid);
      this.tagsMap.set(tag.tagGuid, tag);
    }
  }

  /** Reads the tags again. The selection doesn't stay on a tag that is gone. */
  async refreshTags(): Promise<void> {
    const kb = this.store.requireKb();
    await this.reads.run(async () => {
      const tags = await kb.tagApi.getTreeTags();
      if (this.store.kb === kb) this.replaceTags(tags);
    });
  }

  getTag(tagGuid: string): TagEntity | null {
    return this.tagsMap.get(tagGuid) ?? null;
  }

  /** From the outermost known ancestor down to the tag itself. */
  getTagFullParents(tag: TagEntity): TagEntity[] {
    const chain = [tag];
    // The lookup keeps tags that have left the tree, so parents can form a circle.
    let parent = this.getTag(tag.parentGuid);
    for (; parent && !chain.includes(parent); parent = this.getTag(parent.parentGuid)) chain.unshift(parent);
    return chain;
  }

  getChildTags(parentGuid: string | undefined): readonly TagEntity[] {
    if (!parentGuid || parentGuid === constants.rootTagGuid) return this.tags;
    return this.getTag(parentGuid)?.children ?? [];
  }

  /** Letter case counts. */
  hasSameChildTag(parentGuid: string | undefined, name: string): TagEntity | undefined {
    return this.getChildTags(parentGuid).find((tag) => tag.name === name);
  }

  hasGetTags({ kb }: KbServices): boolean {
    return this.cacheTagKbs.has(kb.kbGuid);
  }

  setExpandedTags(guids: readonly string[], merge = false): void {
    this.expandedTags = merge ? union(this.expandedTags, guids) : guids;
  }

  resetUser(): void {
    this.folders = [];
    this.tags = [];
    this.expandedFolders = [ROOT_FOLDER];
    this.expandedTags = [];
    this.tagsMap.clear();
    this.cacheTagKbs.clear();
  }

  kbNotices(): NoticeHandlers {
    return {
      refreshFolderList: () => (this.store.kb?.kb.personal ? this.refreshFolders() : undefined),
      refreshTagList: this.refreshTags,
    };
  }

  async loadKb(kb: KbServices): Promise<void> {
    const { personal } = kb.kb;
    this.folders = [];
    this.tags = [];
    this.expandedTags = personal ? [] : [ROOT_TAG_ITEM_ID];
    if (personal) await this.loadFolders(kb);
    if (this.store.kb !== kb) return;
    await this.refreshTags();
    if (this.store.kb !== kb || personal) return;
    this.store.category.selectFirstItem({ type: "tag", id: ROOT_TAG_ITEM_ID });
  }

  private async loadFolders(kb: KbServices): Promise<void> {
    const { category, noteList } = this.store;
    const [folders, stored] = await Promise.all([
      kb.folderApi.getTreeFolders(),
      this.store.requireSettings().getObject(SELECTED_CATEGORY_KEY, storedCategory),
    ]);
    if (this.store.kb !== kb) return;

    const location = stored?.type === "folder" ? nearestLocation(folders, stored.id) : ROOT_FOLDER;
    runInAction(() => {
      this.setFolders(folders);
      this.setExpandedFolders(locationChain(location));
      category.selectFirstItem({ type: "folder", id: location });
    });
    // The database serves one read at a time, and the first notes matter more than thousands of tags.
    await when(() => noteList.notes.length > 0 || !category.queryingNotesCategoryItem);
  }

  private async readFolders(kb: KbServices, relocation?: Relocation): Promise<void> {
    const folders = await kb.folderApi.getTreeFolders();
    if (this.store.kb === kb) this.replaceFolders(folders, relocation);
  }

  private replaceFolders(folders: FolderEntity[], relocation?: Relocation): void {
    const { category } = this.store;
    const follow = (location: string) => (relocation ? relocate(location, relocation) : location);
    this.folders = folders;
    if (relocation) this.expandedFolders = this.expandedFolders.map(follow);

    const selected = categoryIdOf(category.selectedCategoryItem, "folder");
    if (selected === undefined) return;
    const id = nearestLocation(folders, follow(selected));
    if (id === selected) return;
    this.setExpandedFolders(locationChain(id).slice(0, -1), true);
    category.replaceSelectedItem({ type: "folder", id });
  }

  private replaceTags(tags: TagEntity[]): void {
    const { category } = this.store;
    const selected = this.getTag(categoryIdOf(category.selectedCategoryItem, "tag") ?? "");
    const chain = selected ? this.getTagFullParents(selected) : [];
    this.setTags(tags);
    if (!selected) return;

    const present = new Set(withDescendants(tags).map((tag) => tag.tagGuid));
    const id = chain.findLast((tag) => present.has(tag.tagGuid))?.tagGuid;
    if (id === selected.tagGuid) return;
    // The root of the personal tags has no list.
    if (!id && this.store.isPersonalKb) category.replaceSelectedItem({ type: "folder", id: ROOT_FOLDER });
    else category.replaceSelectedItem({ type: "tag", id: id ?? ROOT_TAG_ITEM_ID });
  }
}
