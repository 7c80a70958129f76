// The main process under plain Node. `npm start` names the Chromium program in ORVELLA_CHROMIUM.
import { startApp } from "../../start/startApp.ts";
import { ChromiumShell } from "./ChromiumShell.ts";

const shell = new ChromiumShell(process.env.ORVELLA_CHROMIUM ?? "chromium");
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => shell.quit());
await startApp(shell);
