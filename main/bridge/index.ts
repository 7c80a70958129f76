// What pages see of the desktop shell. Types only: the values arrive at run time as `window.orvApp`.
export type { IpcErrorResult } from "./IpcErrorResult.ts";
export type {
  BridgeCrypto,
  CorsFetchRequest,
  CorsFetchResult,
  DialogFilter,
  ExportOptions,
  FileStat,
  MainEventMessage,
  MainEvents,
  OrvApp,
  RendererFetchResult,
  RsaKey,
  SaveFileItem,
} from "./OrvApp.ts";
