// The page helpers as one module. Hosts get it as the namespace `domUtils`.
export * from "./dataUrls.ts";
export * from "./elements.ts";
export * from "./fullscreen.ts";
export * from "./geometry.ts";
export * from "./loading.ts";
export * from "./nodes.ts";
export * from "./scrolling.ts";
export * from "./spaces.ts";
