import type { Disposer } from "../../../../base/index.ts";
import { genId } from "../../../../commons/index.ts";
import type { PageLocks } from "../PageHost.ts";

/**
 * One page's share in the lock that all pages take before they read or write a stored document.
 *
 * It also tells the pages how far each has read. A page holds a second lock whose name carries the revision it last
 * saw; unlike a mark in the database this costs no write, and it goes away with a page that is killed.
 */
export class DocLock {
  readonly name: string;
  private readonly bookmarkPrefix: string;
  private readonly readerId = genId();
  private bookmark: { revision: number; release: Disposer } | undefined;

  constructor(
    dbId: string,
    private readonly locks: PageLocks,
  ) {
    this.name = `orv-editor-ot:${dbId}`;
    this.bookmarkPrefix = `${this.name}:seen:`;
  }

  async run<Result>(task: () => Promise<Result>): Promise<Result> {
    const release = await this.locks.acquire(this.name);
    try {
      return await task();
    } finally {
      release();
    }
  }

  async setBookmark(revision: number): Promise<void> {
    if (this.bookmark?.revision === revision) return;
    const release = await this.locks.acquire(`${this.bookmarkPrefix}${revision}:${this.readerId}`);
    this.removeBookmark();
    this.bookmark = { revision, release };
  }

  removeBookmark(): void {
    this.bookmark?.release();
    this.bookmark = undefined;
  }

  /** The revisions at which the other pages with this document stand. */
  async otherBookmarks(): Promise<number[]> {
    return (await this.locks.heldNames())
      .filter((name) => name.startsWith(this.bookmarkPrefix) && !name.endsWith(this.readerId))
      .map((name) => Number.parseInt(name.slice(this.bookmarkPrefix.length)));
  }
}
