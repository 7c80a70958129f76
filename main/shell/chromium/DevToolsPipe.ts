import type { Readable, Writable } from "node:stream";
import { Emitter } from "../../../base/index.ts";
import { MessageSplitter } from "./MessageSplitter.ts";

export interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
}

export interface PausedRequest {
  requestId: string;
  /** The frame of a whole page is named as its target. */
  frameId: string;
  request: { url: string; method: string; headers: Record<string, string>; postDataEntries?: { bytes?: string }[] };
  responseStatusCode?: number;
  responseStatusText?: string;
  responseHeaders?: { name: string; value: string }[];
}

/** The protocol's events that we listen to, with the members that we read. */
interface ProtocolEvents {
  "Target.targetCreated": [{ targetInfo: TargetInfo }];
  "Target.targetInfoChanged": [{ targetInfo: TargetInfo }];
  "Target.targetDestroyed": [{ targetId: string }];
  "Fetch.requestPaused": [PausedRequest];
  "Page.frameNavigated": [{ frame: { parentId?: string; url: string; unreachableUrl?: string } }];
  "Page.frameStartedNavigating": [{ frameId: string; url: string }];
  "Page.frameStoppedLoading": [{ frameId: string }];
  "Page.loadEventFired": [];
  "Page.screencastFrame": [{ sessionId: number }];
  "Page.windowOpen": [{ url: string }];
  "Runtime.bindingCalled": [{ payload: string }];
  "Inspector.targetCrashed": [];
  "Page.javascriptDialogOpening": [{ type: string }];
}

/** The conversation with the browser itself, or with one of its pages. */
export interface DevToolsSession {
  readonly events: Emitter<ProtocolEvents>;
  call<Result = void>(method: string, params?: object): Promise<Result>;
  /** A command whose answer does not matter, because it can only fail when its target is gone. */
  post(method: string, params?: object): void;
  /** Forgets the session and fails its open calls. */
  dispose(): void;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: keyof ProtocolEvents;
  params?: never;
  result?: unknown;
  error?: { message: string };
}

interface OpenCall {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Chromium's DevTools protocol over a pair of pipes: JSON messages, each ended by a zero byte. */
export class DevToolsPipe {
  readonly browser: DevToolsSession;
  private readonly sessions = new Map<string | undefined, DevToolsSession>();
  private readonly openCalls = new Map<number, OpenCall>();
  private lastId = 0;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    this.browser = this.openSession(undefined);
    const splitter = new MessageSplitter((text) => this.receive(JSON.parse(text) as Message));
    input.on("data", (chunk: Buffer) => splitter.write(chunk));
    const end = () => this.sessions.forEach((session) => session.dispose());
    input.on("close", end).on("error", end);
    output.on("error", end);
  }

  async attach(targetId: string): Promise<DevToolsSession> {
    const params = { targetId, flatten: true };
    return this.openSession(
      (await this.browser.call<{ sessionId: string }>("Target.attachToTarget", params)).sessionId,
    );
  }

  private openSession(sessionId: string | undefined): DevToolsSession {
    const session: DevToolsSession = {
      events: new Emitter(),
      call: <Result>(method: string, params?: object) =>
        new Promise<Result>((resolve, reject) => {
          if (!this.sessions.has(sessionId)) throw new Error(`${method}: the target is closed`);
          const id = ++this.lastId;
          this.openCalls.set(id, { sessionId, resolve, reject });
          this.output.write(`${JSON.stringify({ id, sessionId, method, params })}\0`);
        }),
      post: (method, params) =>
        void session.call(method, params).catch(() => {
          // The window or the request has gone, and the command with it.
        }),
      dispose: () => {
        this.sessions.delete(sessionId);
        for (const [id, call] of this.openCalls) {
          if (call.sessionId !== sessionId) continue;
          this.openCalls.delete(id);
          call.reject(new Error("the target is closed"));
        }
      },
    };
    this.sessions.set(sessionId, session);
    return session;
  }

  private receive({ id, sessionId, method, params, result, error }: Message): void {
    if (method) return this.sessions.get(sessionId)?.events.emit(method, params as never);
    if (id === undefined) return;
    const call = this.openCalls.get(id);
    this.openCalls.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  }
}
