/** `scripts` are the addresses of the highlighter's core and of its grammar loader. */
interface InitMessage {
  type: "init";
  scripts: string[];
}

export interface HighlightRequest {
  type: "highlight";
  /** Comes back unchanged. */
  id: string;
  /** The key of a grammar. */
  language: string;
  code: string;
}

export interface HighlightResult {
  type: "highlightResult";
  id: string;
  /** Tokens are spans whose classes name their kind. */
  html: string;
}

/** What passes between the page and the worker. A request that fails gets no answer. */
export type HighlightWorkerMessage = InitMessage | HighlightRequest | HighlightResult;
