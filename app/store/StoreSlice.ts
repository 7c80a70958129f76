import type { EventMessageEntity, KbServices } from "../../sdk/index.ts";

/** Handlers by the notice's action. Each runs as an action, up to its first wait. */
export type NoticeHandlers = Record<string, (notice: EventMessageEntity) => void | Promise<void>>;

/**
 * One concern of the `AppStore`, with the moments of the store's life in which it takes part. Slices are called in
 * the order of `AppStore.slices`, and reach each other through the store at call time.
 */
export interface StoreSlice {
  /** Another user is about to be bound: forget everything about the one before. */
  resetUser?(): void;
  /** What the sync worker tells the user's message client. */
  userNotices?(): NoticeHandlers;
  /** Binding waits for this, with `loading` true; a failure fails the sign-in. */
  loadUser?(personalKb: KbServices): Promise<void>;
  /** The user is bound and the personal knowledge base has begun to load. Start here what nobody waits for. */
  userBound?(): void;
  /** What the sync worker tells the current knowledge base's message client. */
  kbNotices?(): NoticeHandlers;
  /** `kb` has become current; `initializingKb` is true meanwhile. After each wait, check that it still is. */
  loadKb?(kb: KbServices): Promise<void>;
  /** The user has signed out. */
  clear?(): void;
}
