/** As text. Whoever opens a note has all others wait while it is read, so it must not grow without a bound. */
export const MAX_NOTE_LENGTH = 30_000_000;
