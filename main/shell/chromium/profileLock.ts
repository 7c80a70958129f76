import { lstatSync, readlinkSync, rmSync, statfsSync } from "node:fs";
import { connect } from "node:net";
import { hostname } from "node:os";
import { join } from "node:path";

/** ext, btrfs, XFS, F2FS, ZFS, tmpfs, eCryptfs and overlays: no other computer has a folder open that lies on one of these. */
const LOCAL_FILE_SYSTEMS = new Set([
  0xef53, 0x9123683e, 0x58465342, 0xf2f52010, 0x2fc12fc1, 0x01021994, 0xf15f, 0x794c7630,
]);

const lockOf = (profileDir: string) => join(profileDir, "SingletonLock");

/** The name of the computer on which Chromium has locked the profile; the empty text when it hasn't. */
function ownerOf(profileDir: string): string {
  const lock = lockOf(profileDir);
  const isLocked = lstatSync(lock, { throwIfNoEntry: false })?.isSymbolicLink();
  return isLocked ? readlinkSync(lock).replace(/-\d+$/, "") : "";
}

function answers(socketPath: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(socketPath, () => socket.end(() => resolve(true)));
    socket.on("error", () => resolve(false));
  });
}

/**
 * Takes away the lock of a computer of another name, for which Chromium would keep away from the profile for good: this
 * one had that name when Chromium was killed, or the lock came with a backup that was made while Orvella was open. To be
 * called by the only instance of the application on this data.
 */
export async function removeForeignLock(profileDir: string): Promise<void> {
  const owner = ownerOf(profileDir);
  if (owner === "" || owner === hostname() || !LOCAL_FILE_SYSTEMS.has(statfsSync(profileDir).type)) return;
  // A Chromium whose main process was killed a moment ago may still be at work.
  if (!(await answers(join(profileDir, "SingletonSocket")))) rmSync(lockOf(profileDir), { force: true });
}

/** What to do when Chromium does not start. It keeps away from a profile that another computer may have open. */
export function adviseOnStart(profileDir: string): string {
  const owner = ownerOf(profileDir);
  return owner === "" || owner === hostname()
    ? "Start it by hand to see why, or set ORVELLA_CHROMIUM to the path of another Chromium."
    : `Orvella was last open on the computer "${owner}". If it no longer is, delete ${lockOf(profileDir)} and start again.`;
}
