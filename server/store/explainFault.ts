/** Faults of the machine, by the codes of the database and of the file system, with what to do about them. */
const REASONS: Record<string, string> = {
  SQLITE_FULL: "the disk is full. Make room on it",
  ENOSPC: "the disk is full. Make room on it",
  SQLITE_IOERR_SHMSIZE: "the disk is full. Make room on it",
  SQLITE_READONLY: "it may not write there. Give its user the right to",
  EACCES: "it may not write there. Give its user the right to",
  EROFS: "the disk is read-only",
  SQLITE_BUSY: "another program holds the database. Close that program",
  SQLITE_IOERR: "the disk reports errors. Check the disk",
  EIO: "the disk reports errors. Check the disk",
  SQLITE_CORRUPT: "the database is damaged. Put a backup in its place",
  SQLITE_NOTADB: "the database is damaged. Put a backup in its place",
};

export function isDamage(error: unknown): boolean {
  return /^SQLITE_(CORRUPT|NOTADB)/.test(String((error as { code?: unknown } | null)?.code));
}

/** Undefined for anything else, which is a fault of ours. */
export function explainFault(error: unknown): string | undefined {
  const code = String((error as { code?: unknown } | null)?.code);
  return REASONS[code] ?? REASONS[code.split("_", 2).join("_")];
}
