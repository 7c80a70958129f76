import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { expect, onTestFinished, test, vi } from "vitest";
import { LARGE_BODY_MARK } from "../base/index.ts";
import { PAGE_ORIGIN } from "../main/bridge/addresses.ts";
import { ChromiumShell } from "../main/shell/chromium/ChromiumShell.ts";
import { findChromium } from "../scripts/findChromium.mjs";
import { distDir } from "../scripts/folders.mjs";

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20"><g id="a0"><path d="M0 0h9v9z"/></g>${content}</svg>`;
/** Small enough to be drawn, should it come through. */
const levels = [1, 2, 3, 4, 5].map((n) => `<g id="a${n}">${`<use href="#a${n - 1}"/>`.repeat(10)}</g>`).join("");

test("a drawing of another host shows unless it would hold up the window", async () => {
  const host = createServer(({ url }, response) => {
    response.setHeader("content-type", "image/svg+xml").setHeader("access-control-allow-origin", PAGE_ORIGIN);
    if (url === "/moved") return response.writeHead(302, { location: "/bad" }).end();
    if (url === "/packed") return response.setHeader("content-encoding", "gzip").end(gzipSync(svg("")));
    return response.end(svg(url?.startsWith("/bad") ? levels : ""));
  }).listen(0, "127.0.0.1");
  const userData = mkdtempSync(join(tmpdir(), "drawings-"));
  vi.stubEnv("ORVELLA_USER_DATA", userData);
  vi.stubEnv("ORVELLA_CHROMIUM_ARGS", "--headless");
  const exit = vi.spyOn(process, "exit").mockImplementation(() => undefined as never);
  onTestFinished(() => {
    host.close();
    vi.unstubAllEnvs();
    rmSync(userData, { recursive: true, maxRetries: 5 });
  });
  const shell = new ChromiumShell(findChromium() ?? "chromium", join(distDir, "main", "chromiumPage.js"));
  await shell.launch({
    hostPorts: {},
    rewriteHeaders: () => undefined,
    pageCookie: "ours=1",
    proxyCredentials: () => undefined,
  });
  const bounds = { x: 0, y: 0, width: 800, height: 600 };
  const open = () => shell.createWindow({ bounds, frame: "own", bridge: { switches: [] } });
  // The blank page with which Chromium starts may be older than the check. The application leaves it for its own.
  await open();
  const window = await open();
  const widthOf = (path: string) =>
    window.evaluate(`new Promise((resolve) => {
      const image = new Image();
      image.onload = image.onerror = () => resolve(image.naturalWidth);
      image.src = "http://127.0.0.1:${(host.address() as AddressInfo).port}/${path}";
    })`);
  const widths = await Promise.all(["good", "packed", "bad", "moved"].map(widthOf));
  expect(widths).toEqual([20, 20, 0, 0]);
  // Large uploads aren't looked into, once their server needs no help.
  expect([await widthOf(`good?${LARGE_BODY_MARK}`), await widthOf(`bad?${LARGE_BODY_MARK}`)]).toEqual([20, 0]);
  shell.quit();
  await expect.poll(() => exit.mock.calls.length).toBe(1);
});
