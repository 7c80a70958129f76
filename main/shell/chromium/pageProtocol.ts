// What the adapter and the script that it puts into each page say to each other. The pipe carries text only.
import { base64ToBytes, bytesToBase64 } from "../../../base/index.ts";
import type { MainEventName } from "../../bridge/relayMainEvent.ts";
import type { WindowOptions } from "../Shell.ts";

/** The page calls this global to talk to the adapter. */
export const BINDING_NAME = "__orvToShell";
/** The adapter calls this global to talk to the page. */
export const RECEIVER_NAME = "__orvFromShell";
/** A synchronous request is a POST to this path, which the adapter answers before it reaches any server. */
export const SYNC_PATH = "/shell/sync";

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

export type PageMessage =
  | { kind: "invoke"; id: number; channel: string; args: unknown[] }
  | { kind: "invokeSync"; channel: string; args: unknown[] }
  | { kind: "send"; channel: string; args: unknown[] }
  | { kind: "accelerator"; accelerator: string }
  | { kind: "menuWanted" }
  | { kind: "menuChoice"; id: number }
  | { kind: "open"; url: string };

export type ShellMessage =
  | ({ kind: "answer"; id: number } & Answer)
  | { kind: "event"; event: MainEventName; args: unknown[] }
  | { kind: "accelerators"; accelerators: string[] }
  | { kind: "menu"; items: DrawnItem[]; x: number; y: number };

export interface Answer {
  value?: unknown;
  failure?: string;
}

/** JSON has no bytes, dates, errors or `undefined`; those travel as a record with this one key. */
const TAG = "$orv";

function toJson(value: unknown): unknown {
  if (value === undefined) return { [TAG]: ["undefined"] };
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof ArrayBuffer) return toJson(new Uint8Array(value));
  if (value instanceof Uint8Array) return { [TAG]: ["bytes", bytesToBase64(value)] };
  if (value instanceof Date) return { [TAG]: ["date", value.getTime()] };
  if (value instanceof Error) return { [TAG]: ["error", value.message] };
  if (Array.isArray(value)) return value.map(toJson);
  const entries = Object.entries(value).map(([key, member]) => [key, toJson(member)] as const);
  return TAG in value ? { [TAG]: ["entries", entries] } : Object.fromEntries(entries);
}

function fromJson(json: unknown): unknown {
  if (typeof json !== "object" || json === null) return json;
  if (Array.isArray(json)) return json.map(fromJson);
  const [type, content] = TAG in json ? (json[TAG] as [string, unknown]) : ["entries", Object.entries(json)];
  if (type === "bytes") return base64ToBytes(content as string);
  if (type === "date") return new Date(content as number);
  if (type === "error") return new Error(content as string);
  if (type === "undefined") return undefined;
  return Object.fromEntries((content as [string, unknown][]).map(([key, member]) => [key, fromJson(member)]));
}

export function encode(value: unknown): string {
  return JSON.stringify(toJson(value));
}

export function decode(text: string): unknown {
  return fromJson(JSON.parse(text));
}
