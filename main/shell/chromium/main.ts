// The main process under plain Node. `npm start` names the Chromium program in ORVELLA_CHROMIUM.
import { join } from "node:path";
import { startApp } from "../../start/startApp.ts";
import { ChromiumShell } from "./ChromiumShell.ts";

const shell = new ChromiumShell(
  process.env.ORVELLA_CHROMIUM ?? "chromium",
  join(import.meta.dirname, "chromiumPage.js"),
);
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => shell.quit());
await startApp(shell);
