import "vitest";

declare module "vitest" {
  export interface ProvidedContext {
    /** The local server that the test run has started, with its test controls. */
    serverUrl: string;
  }
}
