// What pages see of the desktop shell. Types only: the values arrive at run time as `window.orvApp`.
export type { BridgeCrypto, FileStat, MainEventMessage, MainEvents, OrvApp, SaveFileItem } from "./OrvApp.ts";
