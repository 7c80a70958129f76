import { isBlock } from "../blockElement.ts";
import type { Stretches } from "./Stretches.ts";

/** Where each block was last seen in its list. */
const lastIndexes = new WeakMap<HTMLElement, number>();
const groupIds = new WeakMap<HTMLElement, string>();

interface Group {
  members: HTMLElement[];
  /** False while the members may be out of document order. */
  sorted: boolean;
}

/**
 * The blocks of one container as an array. The browser's own child list forgets its position with every typed key and
 * counts from the start again; this one answers in the same time however long the note is.
 *
 * Changes made behind its back, by the browser's own editing for one, are noticed and make it read the page again.
 */
export class BlockList {
  private blocks: HTMLElement[] = [];
  private readonly groups = new Map<string, Group>();
  private stale = true;
  private readonly observer = new MutationObserver(() => this.noteForeignChange());

  constructor(
    private readonly container: HTMLElement,
    readonly stretches?: Stretches,
  ) {
    this.observer.observe(container, { childList: true });
  }

  get all(): readonly HTMLElement[] {
    if (this.observer.takeRecords().length > 0) this.noteForeignChange();
    if (this.stale) this.readPage();
    return this.blocks;
  }

  /** Searches outwards from where the block was, so it costs as many steps as the block has moved since. */
  indexOf(block: HTMLElement): number {
    const blocks = this.all;
    const last = Math.min(lastIndexes.get(block) ?? 0, blocks.length);
    for (let distance = 0; distance <= blocks.length; distance++) {
      const index = last >= distance && blocks[last - distance] === block ? last - distance : last + distance;
      if (blocks[index] === block) {
        lastIndexes.set(block, index);
        return index;
      }
    }
    return -1;
  }

  insert(index: number, added: readonly HTMLElement[]): void {
    const before = this.all[index] ?? null;
    const fragment = document.createDocumentFragment();
    added.forEach((block, offset) => {
      fragment.append(block);
      this.note(block, index + offset);
    });
    this.container.insertBefore(fragment, before);
    if (added.length === 1) this.blocks.splice(index, 0, ...added);
    else this.blocks = this.blocks.slice(0, index).concat(added, this.blocks.slice(index));
    this.observer.takeRecords();
    this.stretches?.place(added);
  }

  remove(block: HTMLElement): void {
    const index = this.indexOf(block);
    if (index >= 0) this.blocks.splice(index, 1);
    this.leaveGroup(block);
    block.remove();
    this.observer.takeRecords();
  }

  /** The blocks of a group, in document order. Not a copy. */
  inGroup(groupId: string): readonly HTMLElement[] {
    const group = this.all.length > 0 ? this.groups.get(groupId) : undefined;
    if (!group) return [];
    if (!group.sorted) {
      const placed = group.members.map((block) => ({ block, index: this.indexOf(block) }));
      group.members = placed.sort((a, b) => a.index - b.index).map(({ block }) => block);
      group.sorted = true;
    }
    return group.members;
  }

  /** @param list The list that holds the block, if it is in one already. */
  static setGroup(block: HTMLElement, groupId: string, list?: BlockList): void {
    if (groupIds.get(block) === groupId) return;
    list?.leaveGroup(block);
    groupIds.set(block, groupId);
    list?.joinGroup(block);
  }

  private joinGroup(block: HTMLElement): void {
    const groupId = groupIds.get(block);
    if (groupId === undefined) return;
    const members = this.groups.get(groupId)?.members ?? [];
    members.push(block);
    this.groups.set(groupId, { members, sorted: false });
  }

  private leaveGroup(block: HTMLElement): void {
    const groupId = groupIds.get(block) ?? "";
    const members = this.groups.get(groupId)?.members ?? [];
    const index = members.indexOf(block);
    if (index >= 0) members.splice(index, 1);
    if (members.length === 0) this.groups.delete(groupId);
  }

  private note(block: HTMLElement, index: number): void {
    lastIndexes.set(block, index);
    this.joinGroup(block);
  }

  private noteForeignChange(): void {
    this.stale = true;
    this.stretches?.placeStrays();
  }

  private readPage(): void {
    this.stale = false;
    this.groups.clear();
    this.blocks = Array.from(this.container.children).filter((child): child is HTMLElement => isBlock(child));
    this.blocks.forEach((block, index) => this.note(block, index));
  }
}
