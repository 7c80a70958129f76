/** Keeps a bounded number of values for a bounded time. When it is full, the one unused for longest goes. */
export class LruCache<Value> {
  /** A map keeps its order of insertion, so its first entry is the least recently used. */
  private readonly entries = new Map<string, { value: Value; storedAt: number }>();

  constructor(
    private readonly maxEntries: number,
    private readonly maxAgeMs: number,
  ) {}

  get(key: string): Value | undefined {
    const entry = this.entries.get(key);
    this.entries.delete(key);
    if (!entry || Date.now() - entry.storedAt >= this.maxAgeMs) return undefined;
    this.entries.set(key, entry);
    return entry.value;
  }

  set(key: string, value: Value): void {
    this.entries.delete(key);
    this.entries.set(key, { value, storedAt: Date.now() });
    const [oldest] = this.entries.keys();
    if (this.entries.size > this.maxEntries && oldest !== undefined) this.entries.delete(oldest);
  }
}
