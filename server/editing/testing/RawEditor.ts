import { once } from "node:events";
import { expect, onTestFinished } from "vitest";
import { WebSocket } from "ws";
import type { Client } from "../../testing/Client.ts";

type Frame = Record<string, unknown>;

/** One user's access to one note, frame by frame and request by request, with nothing of the real client in between. */
export class RawEditor {
  readonly frames: Frame[] = [];
  isClosed = false;
  private ws: WebSocket | undefined;
  private seq = 0;

  private constructor(
    readonly url: string,
    readonly kbGuid: string,
    readonly docGuid: string,
    public token: string,
  ) {}

  static async of(client: Client, kbGuid: string, docGuid: string): Promise<RawEditor> {
    const { editorToken } = await client.post<{ editorToken: string }>(`/ks/note/${kbGuid}/${docGuid}/tokens`);
    return new RawEditor(`${client.url}/editor/${kbGuid}/${docGuid}`, kbGuid, docGuid, editorToken);
  }

  get channel(): string {
    return `${this.kbGuid}:${this.docGuid}`;
  }

  /** A body makes it a POST. */
  http(
    path: string,
    body?: object,
    headers: Record<string, string> = { "x-brindle-token": this.token },
  ): Promise<Response> {
    const payload = body instanceof FormData ? body : JSON.stringify(body);
    return fetch(this.url + path, {
      headers: { connection: "close", ...headers },
      ...(body && { method: "POST", body: payload }),
    });
  }

  async json(path: string, body?: object): Promise<unknown> {
    return (await this.http(path, body)).json();
  }

  async openSocket(): Promise<void> {
    const ws = (this.ws = new WebSocket(this.url.replace(/^http/, "ws")));
    this.frames.length = 0;
    this.isClosed = false;
    ws.on("message", (data: Buffer) => this.frames.push(JSON.parse(data.toString()) as Frame));
    ws.on("close", () => (this.isClosed = ws === this.ws));
    onTestFinished(() => ws.terminate());
    await once(ws, "open");
  }

  async connect(handshake: Frame = {}): Promise<this> {
    await this.openSocket();
    this.send({
      id: null,
      ...handshake,
      a: "hs",
      auth: { token: this.token, permission: "w", userId: "whoever I like" },
    });
    await this.receive({ a: "hs" });
    return this;
  }

  send(frame: Frame): void {
    this.sendText(JSON.stringify(frame));
  }

  /** For what no client would send. */
  sendText(text: string): void {
    this.ws?.send(text);
  }

  close(): void {
    this.ws?.close();
  }

  /** As if it were the answer to a ping. */
  answerPing(text: string): void {
    this.ws?.pong(text);
  }

  /** Nothing arrives until it is set to false, and no ping is answered. */
  setDeaf(isDeaf: boolean): void {
    if (isDeaf) this.ws?.pause();
    else this.ws?.resume();
  }

  /** Takes out the first frame that has these values. */
  async receive(wanted: Frame): Promise<Frame> {
    const find = () =>
      this.frames.findIndex((frame) => Object.entries(wanted).every(([key, value]) => frame[key] === value));
    await expect.poll(find, { interval: 2, message: JSON.stringify(wanted) }).toBeGreaterThanOrEqual(0);
    return this.frames.splice(find(), 1)[0] ?? {};
  }

  /** @returns the acknowledgement or the refusal. */
  write(v: number, write: Frame): Promise<Frame> {
    const seq = ++this.seq;
    this.send({ a: "op", c: this.kbGuid, d: this.docGuid, v, seq, ...write });
    return this.receive({ a: "op", seq: write.seq ?? seq });
  }
}
