import type { OrvApp } from "./OrvApp.ts";

function freezeDeep(value: object): void {
  for (const member of Object.values(value)) if (typeof member === "object" && member) freezeDeep(member as object);
  Object.freeze(value);
}

/** Publishes the bridge so that the page can change neither the global nor a member. */
export function exposeOrvApp(orvApp: OrvApp): void {
  freezeDeep(orvApp);
  Object.defineProperty(window, "orvApp", { value: orvApp, enumerable: true });
}
