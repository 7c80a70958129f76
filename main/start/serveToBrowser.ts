// The start on a machine without a display: only the local server, on the data that the desktop application uses.
import { findUserDataDir } from "../shell/findUserDataDir.ts";
import { FileLog } from "./FileLog.ts";
import { chooseAccountServerPort, startAccountServer } from "./startAccountServer.ts";

const userDataDir = findUserDataDir();
const port = await chooseAccountServerPort();
const isUp = await startAccountServer(userDataDir, port, new FileLog(userDataDir));
if (!isUp) process.exit(1);
console.log(`There is no display. Open http://localhost:${port} in a browser.`);
