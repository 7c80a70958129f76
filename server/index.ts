// The local server: accounts, knowledge bases and the editing service in one process, over one data folder.
// It shares no types with the client, so that a mistake on one side shows instead of being repeated on the other.
export type { Seeded } from "./seed/seedAccount.ts";
export { type RunningServer, startServer } from "./startServer.ts";
