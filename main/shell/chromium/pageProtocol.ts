// What the adapter and the script that it puts into each page say to each other. The pipe carries text only.
import { base64ToBytes, bytesToBase64 } from "../../../base/index.ts";
import { PAGE_HOST, PAGE_ORIGIN } from "../../bridge/addresses.ts";
import type { MainEventName } from "../../bridge/relayMainEvent.ts";
import type { WindowOptions } from "../Shell.ts";

/** The page calls this global to talk to the adapter. */
export const BINDING_NAME = "__orvToShell";
/** The adapter calls this global to talk to the page. */
export const RECEIVER_NAME = "__orvFromShell";
/** A synchronous request is a POST to this path, which the adapter answers before it reaches any server. */
export const SYNC_PATH = "/shell/sync";
/** The adapter calls this global to have a file dialog drawn. */
export const FILE_DIALOG_NAME = "__orvFileDialog";
/** Messages with large byte arrays go by way of this host, which the adapter maps to its `ParcelPost`. */
export const PARCEL_HOST = `parcels.${PAGE_HOST}`;
/** A window shows it before its first page. */
export const BLANK_PAGE_URL = `${PAGE_ORIGIN}/blank.html`;

export interface PageConfig {
  /** Frames of other origins can call the binding too. Only messages with this secret count. */
  secret: string;
  bridge: WindowOptions["bridge"];
  /** The keys of the application menu and of the window. */
  accelerators: string[];
}

/** A menu item as the page draws it. */
export interface DrawnItem {
  id: number;
  label?: string;
  accelerator?: string;
  enabled: boolean;
  submenu?: DrawnItem[];
}

export interface FileDialogRequest {
  mode: "open" | "save";
  folder: string;
  name: string;
  /** Without the dot, in lower case. None means every file. */
  extensions: string[];
  multiple: boolean;
}

export interface FolderListing {
  path: string;
  entries: { name: string; isFolder: boolean }[];
  /** The home folder and its like. */
  places: { name: string; path: string }[];
}

export interface PathFacts {
  path: string;
  /** "new": not there, but its folder is. */
  kind: "file" | "folder" | "new" | "nowhere";
}

/** A message, and the byte arrays that its text refers to by their index. */
export interface Parcel {
  text: string;
  bytes: Uint8Array[];
}

export type PageMessage =
  | { kind: "invoke"; id: number; channel: string; args: unknown[] }
  | { kind: "invokeSync"; channel: string; args: unknown[] }
  | { kind: "send"; channel: string; args: unknown[] }
  | { kind: "accelerator"; accelerator: string }
  | { kind: "menuWanted" }
  | { kind: "closeWanted" }
  | { kind: "menuChoice"; id: number }
  | { kind: "open"; url: string };

export type ShellMessage =
  | ({ kind: "answer"; id: number } & Answer)
  | { kind: "event"; event: MainEventName; args: unknown[] }
  | { kind: "parcel"; ticket: string; answerId: number | undefined }
  | { kind: "accelerators"; accelerators: string[] }
  | { kind: "menu"; items: DrawnItem[]; x: number; y: number };

export interface Answer {
  value?: unknown;
  failure?: string;
}

/** JSON has no bytes, dates, errors or `undefined`; those travel as a record with this one key. */
const TAG = "$orv";

/** From this much in one message on, byte arrays are worth a parcel. */
const INLINE_BYTES = 64 * 1024;

type BytesWriter = (bytes: Uint8Array) => [type: string, content: unknown];

const writeInline: BytesWriter = (bytes) => ["bytes", bytesToBase64(bytes)];

function toJson(value: unknown, writeBytes: BytesWriter): unknown {
  if (value === undefined) return { [TAG]: ["undefined"] };
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof ArrayBuffer) return toJson(new Uint8Array(value), writeBytes);
  if (value instanceof Uint8Array) return { [TAG]: writeBytes(value) };
  if (value instanceof Date) return { [TAG]: ["date", value.getTime()] };
  if (value instanceof Error) return { [TAG]: ["error", value.message] };
  if (Array.isArray(value)) return value.map((item) => toJson(item, writeBytes));
  const entries = Object.entries(value).map(([key, member]) => [key, toJson(member, writeBytes)] as const);
  return TAG in value ? { [TAG]: ["entries", entries] } : Object.fromEntries(entries);
}

function fromJson(json: unknown, bytes: Uint8Array[]): unknown {
  if (typeof json !== "object" || json === null) return json;
  if (Array.isArray(json)) return json.map((item) => fromJson(item, bytes));
  const [type, content] = TAG in json ? (json[TAG] as [string, unknown]) : ["entries", Object.entries(json)];
  if (type === "bytes") return base64ToBytes(content as string);
  if (type === "attached") return bytes[content as number];
  if (type === "date") return new Date(content as number);
  if (type === "error") return new Error(content as string);
  if (type === "undefined") return undefined;
  return Object.fromEntries((content as [string, unknown][]).map(([key, member]) => [key, fromJson(member, bytes)]));
}

export function encode(value: unknown): string {
  return JSON.stringify(toJson(value, writeInline));
}

/** Like `encode`, but large byte arrays are left as they are. */
export function pack(value: unknown): Parcel {
  const bytes: Uint8Array[] = [];
  let total = 0;
  const json = toJson(value, (array) =>
    (total += array.length) <= INLINE_BYTES ? writeInline(array) : ["attached", bytes.push(array) - 1],
  );
  return { text: JSON.stringify(json), bytes };
}

export function decode(text: string, bytes: Uint8Array[] = []): unknown {
  return fromJson(JSON.parse(text), bytes);
}
