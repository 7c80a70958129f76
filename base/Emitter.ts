import type { Disposer } from "./Owner.ts";

type Listener<Args extends unknown[]> = (...args: Args) => void;

/**
 * Typed events: `Events` maps each name to its argument list. Listeners run synchronously in the order of their
 * subscription; one that throws ends the emission and the error reaches the emitter's caller.
 */
export class Emitter<Events extends Record<keyof Events, unknown[]>> {
  /** The lists are replaced, never changed, so that an emission is not disturbed by its own listeners. */
  private listeners: { [Name in keyof Events]?: readonly Listener<Events[Name]>[] } = {};

  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): Disposer {
    this.listeners[name] = [...(this.listeners[name] ?? []), listener];
    return () => this.off(name, listener);
  }

  once<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): Disposer {
    const off = this.on(name, (...args) => {
      off();
      listener(...args);
    });
    return off;
  }

  off<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): void {
    this.listeners[name] = this.listeners[name]?.filter((other) => other !== listener);
  }

  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void {
    for (const listener of this.listeners[name] ?? []) listener(...args);
  }

  removeAllListeners(): void {
    this.listeners = {};
  }
}
