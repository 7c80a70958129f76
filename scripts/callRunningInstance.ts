// Shows the window of a running Orvella. Fails when none runs.
import { setTimeout as delay } from "node:timers/promises";
import { callRunningInstance } from "../main/shell/chromium/takeInstanceLock.ts";
import { findUserDataDir } from "../main/shell/findUserDataDir.ts";

/** One that quits still answers for so long. */
const QUIT_MS = 3000;

const isRunning = () => callRunningInstance(findUserDataDir());
process.exit((await isRunning()) && (await delay(QUIT_MS), await isRunning()) ? 0 : 1);
