/** Releases one listener, timer or other resource. */
export type Disposer = () => void;

type Resource = Disposer | { dispose(): void };

function toDisposer(resource: Resource): Disposer {
  return typeof resource === "function" ? resource : () => resource.dispose();
}

/** Something that creates listeners, timers or other owners and releases them all in `dispose`. */
export class Owner {
  private readonly disposers: Disposer[] = [];
  private isDisposed = false;

  get disposed(): boolean {
    return this.isDisposed;
  }

  /** Takes over a resource. One that arrives after `dispose` is released at once. */
  own<T extends Resource>(resource: T): T {
    const release = toDisposer(resource);
    if (this.isDisposed) release();
    else this.disposers.push(release);
    return resource;
  }

  /** Releases everything, last taken first. Further calls do nothing. */
  dispose(): void {
    this.isDisposed = true;
    for (const release of this.disposers.splice(0).reverse()) release();
  }
}
