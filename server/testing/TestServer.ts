import { randomUUID } from "node:crypto";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type RunningServer, type ServerOptions, startServer } from "../startServer.ts";
import { Client } from "./Client.ts";

/** A real server on loopback over a data folder of its own. */
export class TestServer {
  /** What the server has written to its output. */
  readonly output: string[] = [];
  private running: RunningServer | undefined;
  private port = 0;

  private constructor(
    readonly dataDir: string,
    private readonly options: Partial<ServerOptions>,
  ) {}

  static async start(options: Partial<ServerOptions> = {}): Promise<TestServer> {
    const server = new TestServer(await mkdtemp(join(tmpdir(), "orvella-server-")), options);
    await server.restart();
    return server;
  }

  get url(): string {
    return `http://localhost:${this.port}`;
  }

  /** Somebody without a token. */
  get visitor(): Client {
    return new Client(this.url);
  }

  signUp(userId = `${randomUUID()}@example.com`): Promise<Client> {
    return Client.signUp(this.url, userId);
  }

  // oxlint-disable-next-line typescript/no-unnecessary-type-parameters -- the caller knows what the control answers
  control<Result = unknown>(name: string, body: object): Promise<Result> {
    return this.visitor.post(`/test/${name}`, body);
  }

  /** Comes back on the same port. */
  async restart(whileStopped?: () => Promise<unknown>): Promise<void> {
    await this.running?.close();
    await whileStopped?.();
    const log = {
      info: (line: string) => void this.output.push(line),
      error: (what: string, error: unknown) => void this.output.push(`${what}: ${(error as Error).stack}`),
    };
    const defaults = { testControls: true, log, port: this.port, dataDir: this.dataDir };
    this.running = await startServer({ ...defaults, ...this.options });
    this.port = this.running.port;
  }

  async close(): Promise<void> {
    await this.running?.close();
    await rm(this.dataDir, { recursive: true, force: true });
  }
}
