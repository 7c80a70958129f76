import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { FileLog } from "../start/FileLog.ts";
import { getProxyCredentials, getProxyRules } from "./proxySettings.ts";
import { Secrets } from "./Secrets.ts";
import { SettingsStore } from "./SettingsStore.ts";

function install() {
  const dir = mkdtempSync(join(tmpdir(), "orvella-settings-"));
  onTestFinished(() => rmSync(dir, { recursive: true }));
  const keyRing = { secrets: [] as string[], isLocked: false };
  const credentials = {
    fileName: "secret.json",
    protect: (secret: string) => (keyRing.isLocked ? undefined : String(keyRing.secrets.push(secret) - 1)),
    unprotect(token: string) {
      const secret = keyRing.secrets[Number(token)];
      if (!secret || keyRing.isLocked) throw new Error("no such entry");
      return secret;
    },
  };
  const log = new FileLog(dir);
  return { dir, keyRing, start: () => new SettingsStore(dir, new Secrets(dir, credentials, log), log) };
}

test("the proxy password is readable only with the credential store", () => {
  const { dir, keyRing, start } = install();
  writeFileSync(join(dir, "settings.json"), JSON.stringify({ "proxy.password": "old and clear" }));
  expect(start().get("proxy.password")).toBe("old and clear");
  start().set("proxy.password", "sesame");
  expect(start().get("proxy.password")).toBe("sesame");
  expect(readFileSync(join(dir, "settings.json"), "utf8")).not.toContain("sesame");
  expect(readFileSync(join(dir, "secret.json"), "utf8")).not.toContain(keyRing.secrets[0]);

  keyRing.isLocked = true;
  expect(start().get("proxy.password")).toBeUndefined();
  keyRing.isLocked = false;
  expect(start().get("proxy.password")).toBe("sesame");
  keyRing.isLocked = true;
  start().set("proxy.password", "set without it");
  keyRing.isLocked = false;
  expect(start().get("proxy.password")).toBe("set without it");
});

test.each([
  { state: "cut short", damage: (file: string) => writeFileSync(file, '{"theme": "gr') },
  { state: "no record", damage: (file: string) => writeFileSync(file, "[1]") },
  { state: "a folder", damage: (file: string) => mkdirSync(join(file, "in it"), { recursive: true }) },
])("a file that is $state does not stop the start", ({ damage }) => {
  const { dir, start } = install();
  // The second time, what was set aside before is in the way.
  for (const theme of ["green", "red"]) {
    rmSync(join(dir, "settings.json"), { force: true });
    damage(join(dir, "settings.json"));
    expect(start().get("theme")).toBeUndefined();
    start().set("theme", theme);
    expect(start().get("theme")).toBe(theme);
  }
});

test.each([
  { enabled: "1", user: "", rules: "proxy.lan", login: undefined },
  { enabled: "true", user: "", rules: "", login: undefined },
  { enabled: "", user: "ann", rules: "", login: { user: "ann", password: "p" } },
])("a proxy that is enabled $enabled for the user $user", ({ enabled, user, rules, login }) => {
  const settings = install().start();
  for (const [key, value] of Object.entries({ enabled, user, server: "proxy.lan", password: "p" }))
    settings.set(`proxy.${key}`, value);
  expect([getProxyRules(settings), getProxyCredentials(settings)]).toEqual([rules, login]);
});
