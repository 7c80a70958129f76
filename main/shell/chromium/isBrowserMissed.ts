import { execFile } from "node:child_process";
import { promisify } from "node:util";

/** For macOS' own scripting, which prints what it gives. */
const SCRIPT = `
ObjC.import("AppKit");
function run([program]) {
  const browser = $.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL($.NSURL.URLWithString("https://localhost"));
  const id = $.NSBundle.bundleWithURL(browser).bundleIdentifier;
  const instances = ObjC.unwrap($.NSRunningApplication.runningApplicationsWithBundleIdentifier(id));
  return program.startsWith(browser.path.js + "/") && instances.length === 1;
}`;

/** Whether a Mac's default browser is the program of which we run an instance, and no other instance runs. */
export async function isBrowserMissed(program: string): Promise<boolean> {
  try {
    const { stdout } = await promisify(execFile)("osascript", ["-l", "JavaScript", "-e", SCRIPT, program]);
    return stdout.trim() === "true";
  } catch {
    // Then the person gets our window, as with any other browser.
    return false;
  }
}
