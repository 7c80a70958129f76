import { type FileHandle, open } from "node:fs/promises";
import { dirname } from "node:path";
import { syncFolder } from "./syncFolder.ts";

/**
 * Brings a file that somebody else writes to the disk, while the server goes on. All changes of one moment share a
 * flush, so that a slow disk costs each of them its time, but not the time of the others.
 */
export class Flusher {
  private file: FileHandle | undefined;
  /** There are changes that no flush which has begun will cover. */
  private hasChanged = false;
  private running: Promise<void> | undefined;
  /** Begins when `running` ends. */
  private next: Promise<void> | undefined;

  constructor(private readonly path: string) {}

  noteChange(): void {
    this.hasChanged = true;
  }

  /** Resolves when everything that has changed until now is on the disk. */
  flushed(): Promise<void> {
    if (!this.hasChanged) return this.running ?? Promise.resolve();
    return (this.next ??= this.flushAfter(this.running));
  }

  async close(): Promise<void> {
    await this.running?.catch(() => {}); // Whoever waits for it hears of its failure.
    await this.file?.close();
  }

  private async flushAfter(running: Promise<void> | undefined): Promise<void> {
    await running?.catch(() => {}); // Those changes are not lost: they wait for us too.
    this.next = undefined;
    this.hasChanged = false;
    this.running = this.flush();
    try {
      await this.running;
    } catch (error) {
      this.hasChanged = true;
      throw error;
    } finally {
      this.running = undefined;
    }
  }

  private async flush(): Promise<void> {
    if (!this.file) {
      this.file = await open(this.path, "r+");
      await syncFolder(dirname(this.path));
    }
    await this.file.datasync();
  }
}
