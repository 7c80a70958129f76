/**
 * Whether the pages are behind their lock screen. Nothing may stand above that: a file dialog would name the note, and
 * whoever sits there could save it.
 */
class AppLock {
  /** Those who wait for the end of the lock; nothing while there is none. */
  private waiting: ((isUnlocked: boolean) => void)[] | undefined;

  get isLocked(): boolean {
    return this.waiting !== undefined;
  }

  setLocked(locked: boolean): void {
    if (locked) this.waiting ??= [];
    else {
      this.answer(true);
      this.waiting = undefined;
    }
  }

  /** Signing out lifts the lock too, without its password. Nobody gets then what was begun before. */
  dismissWaiting(): void {
    this.answer(false);
  }

  /** @returns False when the user has been signed out instead. */
  whenUnlocked(): Promise<boolean> {
    return new Promise((resolve) => (this.waiting ? this.waiting.push(resolve) : resolve(true)));
  }

  private answer(isUnlocked: boolean): void {
    for (const resolve of this.waiting?.splice(0) ?? []) resolve(isUnlocked);
  }
}

export const appLock = new AppLock();
