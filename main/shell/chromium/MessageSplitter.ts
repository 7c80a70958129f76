const PAUSED_REQUEST = '{"method":"Fetch.requestPaused"';
/** What stands before and after the body in such a message. Inside a JSON text their quotes would be escaped. */
const BODY_START = /,"(?:postData|hasPostData|postDataEntries)":/;
const BODY_END = /,"(?:mixedContentType|initialPriority)":/;
/** Far more than the headers on either side of a body, and than any request that the adapter answers itself. */
const KEPT_BYTES = 4 << 20;

/**
 * Cuts the pipe's stream into messages. Chromium copies the whole body of an intercepted request into its message,
 * several times its size: that of a large upload would be more than a text can hold. Such a body is dropped unread.
 */
export class MessageSplitter {
  private head: Buffer[] = [];
  private headBytes = 0;
  /** The last part of a message whose middle is being dropped. */
  private tail: Buffer[] | undefined;
  private tailBytes = 0;

  constructor(private readonly onMessage: (text: string) => void) {}

  write(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.add(chunk.subarray(start, end));
      start = end + 1;
      this.onMessage(this.take());
    }
    this.add(chunk.subarray(start));
  }

  private add(part: Buffer): void {
    if (this.tail) {
      this.tail.push(part);
      this.tailBytes += part.length;
      while (this.tailBytes - (this.tail[0]?.length ?? 0) > KEPT_BYTES)
        this.tailBytes -= this.tail.shift()?.length ?? 0;
      return;
    }
    this.head.push(part);
    this.headBytes += part.length;
    const isUpload =
      this.headBytes > KEPT_BYTES && Buffer.concat(this.head, PAUSED_REQUEST.length).toString() === PAUSED_REQUEST;
    if (isUpload) this.tail = [];
  }

  private take(): string {
    const text = Buffer.concat([...this.head, ...(this.tail ?? [])]).toString();
    const isCut = this.tail !== undefined;
    this.head = [];
    this.tail = undefined;
    this.headBytes = this.tailBytes = 0;
    const [start, end] = isCut ? [text.search(BODY_START), text.search(BODY_END)] : [-1, -1];
    return start >= 0 && end > start ? text.slice(0, start) + text.slice(end) : text;
  }
}
