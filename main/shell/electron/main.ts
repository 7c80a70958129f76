// The main process under Electron, which `npm start` prefers when its program is installed.
import { startApp } from "../../start/startApp.ts";
import { ElectronShell } from "./ElectronShell.ts";

const shell = new ElectronShell();
// Electron becomes ready when this module has been evaluated. The host rules must be set by then, and the rest of
// the start waits for that moment, so only the first half is awaited here.
await Promise.race([startApp(shell), shell.configured]);
