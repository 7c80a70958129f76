/** How a page reaches whoever answers its requests. Values cross as copies; functions never do. */
export interface Transport {
  invoke(channel: string, args: unknown[]): Promise<unknown>;
  /** Blocks the page until the answer is there. */
  invokeSync(channel: string, args: unknown[]): unknown;
  /** A message without an answer. */
  send(channel: string, args: unknown[]): void;
}
