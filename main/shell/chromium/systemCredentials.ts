import { spawnSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { CredentialStore } from "../Shell.ts";

/** Long enough for a person to unlock a Mac's key chain. */
const TIMEOUT_MS = 60_000;

/** What a tool prints, or nothing when it is missing or fails. Secrets go in by its input, never as an argument. */
function run(command: string, args: string[], input = ""): string | undefined {
  const { status, stdout } = spawnSync(command, args, {
    input,
    encoding: "utf8",
    timeout: TIMEOUT_MS,
    windowsHide: true,
  });
  return status === 0 ? stdout.trim() : undefined;
}

function powershell(script: string, input: string): string | undefined {
  return run("powershell", ["-NoProfile", "-Command", `$text = [Console]::In.ReadToEnd(); ${script}`], input);
}

/** Whether Linux's key ring takes a secret without asking for its password, or for that of a first ring. */
function isRingOpen(): boolean {
  const target = ["--dest", "org.freedesktop.secrets", "--object-path", "/org/freedesktop/secrets/aliases/default"];
  const property = ["org.freedesktop.Secret.Collection", "Locked"];
  const question = ["--method", "org.freedesktop.DBus.Properties.Get", ...property];
  return run("gdbus", ["call", "--session", "--timeout=5", ...target, ...question]) === "(<false>,)";
}

function write(secret: string): string | undefined {
  if (process.platform === "win32") {
    return powershell("ConvertTo-SecureString $text -AsPlainText -Force | ConvertFrom-SecureString", secret);
  }
  const id = randomUUID();
  if (process.platform === "darwin") run("security", ["-i"], `add-generic-password -s Orvella -a ${id} -w ${secret}\n`);
  else if (isRingOpen()) run("secret-tool", ["store", "--label=Orvella", "orvella", id], secret);
  else return undefined;
  return id;
}

function read(token: string): string | undefined {
  if (process.platform === "win32") {
    return powershell("[Net.NetworkCredential]::new('', (ConvertTo-SecureString $text)).Password", token);
  }
  if (process.platform === "darwin")
    return run("security", ["find-generic-password", "-s", "Orvella", "-a", token, "-w"]);
  // Unlike a "lookup", it leaves a locked ring locked and asks nobody.
  return /^secret = (.*)$/m.exec(run("secret-tool", ["search", "orvella", token]) ?? "")?.[1];
}

/** The system's credential store through its command-line tool. It counts as present when it gives a secret back. */
export const systemCredentials: CredentialStore = {
  fileName: "secret.json",
  protect(secret) {
    const token = write(secret);
    return token && read(token) === secret ? token : undefined;
  },
  unprotect(token) {
    const secret = read(token);
    if (!secret) throw new Error("the credential store has no such entry");
    return secret;
  },
};
