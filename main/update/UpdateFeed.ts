import { createHash } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { extname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { Release } from "./Release.ts";

const CHANNEL_FILE = "latest.json";
const CHECK_TIMEOUT_MS = 30_000;
const DOWNLOAD_TIMEOUT_MS = 30 * 60_000;
const LOOPBACK_HOSTS = new Set(["localhost", "127.0.0.1", "[::1]"]);

export function isNewer(version: string, than: string): boolean {
  return version.localeCompare(than, "en", { numeric: true }) > 0;
}

async function digestOf(path: string): Promise<string> {
  const hash = createHash("sha512");
  await pipeline(createReadStream(path), hash);
  return hash.digest("base64");
}

/** A folder on a web server that names the newest release and holds its installers. */
export class UpdateFeed {
  private readonly folderUrl: string;

  /** @param downloadDir Holds one installer at a time, and nothing else. */
  constructor(
    url: string,
    private readonly downloadDir: string,
  ) {
    this.folderUrl = url.endsWith("/") ? url : `${url}/`;
  }

  async readLatest(): Promise<Release> {
    const url = new URL(CHANNEL_FILE, this.folderUrl);
    // The digest is all that vouches for a program that we then run, so nobody on the way may be able to change it.
    if (url.protocol !== "https:" && !LOOPBACK_HOSTS.has(url.hostname))
      throw new Error("the update feed must use https");
    const response = await fetch(url, { redirect: "error", signal: AbortSignal.timeout(CHECK_TIMEOUT_MS) });
    if (!response.ok) throw new Error(`the update feed answered ${response.status}`);
    // Loaded here, since the checker is many times the size of the rest of this process and would delay every start.
    const { releaseSchema } = await import("./Release.ts");
    return releaseSchema.parse(await response.json());
  }

  /** @returns The path of this machine's installer, which has the feed's digest. */
  async download({ version, installers }: Release): Promise<string> {
    const machine = `${process.platform}-${process.arch}`;
    const installer = installers[machine];
    if (!installer) throw new Error(`release ${version} has no installer for ${machine}`);
    const url = new URL(installer.url, this.folderUrl);
    const path = join(this.downloadDir, `orvella-${version}${extname(url.pathname).replaceAll(/[^.\w]/g, "")}`);
    // An earlier run may have fetched it already.
    if ((await digestOf(path).catch(() => undefined)) === installer.sha512) return path;

    await rm(this.downloadDir, { recursive: true, force: true });
    await mkdir(this.downloadDir, { recursive: true, mode: 0o700 });
    const partPath = `${path}.part`;
    try {
      const response = await fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) });
      if (!response.ok || !response.body) throw new Error(`the download answered ${response.status}`);
      await pipeline(response.body, createWriteStream(partPath, { mode: 0o700 }));
      if ((await digestOf(partPath)) !== installer.sha512)
        throw new Error("the download does not have the feed's digest");
      await rename(partPath, path);
      return path;
    } finally {
      await rm(partPath, { force: true });
    }
  }
}
