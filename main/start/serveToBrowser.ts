// The start on a machine without a display: only the local server, on the data that the desktop application uses.
import { findUserDataDir } from "../shell/findUserDataDir.ts";
import { AccountServer } from "./AccountServer.ts";
import { FileLog } from "./FileLog.ts";

const userDataDir = findUserDataDir();
const server = new AccountServer(userDataDir, new FileLog(userDataDir));
const port = await server.takePort();
if (!(await server.start(port))) process.exit(1);
console.log(`There is no display. Open http://localhost:${port} in a browser.`);
