import { spawn, type ChildProcess } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { distDir } from "../../scripts/folders.mjs";

/** The built server in a process of its own, which can be killed. It ends with the test. */
export class ServerProcess {
  url = "";
  private child: ChildProcess | undefined;

  private constructor(private readonly dataDir: string) {}

  static async start(): Promise<ServerProcess> {
    const server = new ServerProcess(await mkdtemp(join(tmpdir(), "orvella-server-")));
    onTestFinished(async () => {
      await server.kill();
      await rm(server.dataDir, { recursive: true, force: true });
    });
    await server.restart();
    return server;
  }

  get pid(): number {
    return this.child?.pid ?? 0;
  }

  /** On the same port and data. */
  async restart(): Promise<void> {
    const port = this.url ? new URL(this.url).port : "0";
    const args = [join(distDir, "server", "main.js"), "--port", port, "--data", this.dataDir];
    const child = (this.child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] }));
    const [line] = (await once(child.stdout, "data")) as [Buffer];
    this.url = /http:\S+/.exec(line.toString())?.[0] ?? "";
  }

  async kill(): Promise<void> {
    const { child } = this;
    this.child = undefined;
    if (child?.kill("SIGKILL")) await once(child, "exit");
  }
}
