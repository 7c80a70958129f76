// The record of an encrypted-text block. In the page it lives in the attributes of the embed's element.
import type { EmbedData } from "../../../commons/index.ts";

export const ENCRYPT_TEXT_INIT_HEIGHT = 160;
export const ENCRYPT_TEXT_MIN_HEIGHT = 96;
export const ENCRYPT_TEXT_MAX_HEIGHT = 480;
export const ENCRYPT_TEXT_MOBILE_INIT_HEIGHT = 80;
export const ENCRYPT_TEXT_MOBILE_MAX_HEIGHT = 400;

export interface EncryptTextData extends EmbedData {
  id: string;
  ownerId: string;
  /** In the clear until there is a password. */
  realText?: string;
  /** Never returns to false. */
  hasPassword: boolean;
  /** The password's hint. */
  prompt?: string;
  showPromptForAll: boolean;
  /** In px, like `mobileHeight`. */
  height: number;
  mobileHeight: number;
}

const ATTRIBUTES = {
  id: "id",
  ownerId: "data-owner-id",
  realText: "data-real-text",
  hasPassword: "data-has-password",
  prompt: "data-prompt",
  showPromptForAll: "data-only-owner-show-prompt",
  height: "data-height",
  mobileHeight: "data-mobile-height",
};

/** Replaces the whole record. Stored data comes from anybody, so any field may be missing or of another type. */
export function writeData(element: HTMLElement, data: EmbedData): void {
  for (const [field, name] of Object.entries(ATTRIBUTES)) {
    const value = data[field] === true ? "1" : data[field];
    if (value && (typeof value === "string" || typeof value === "number")) element.setAttribute(name, String(value));
    else element.removeAttribute(name);
  }
}

export function readData(element: HTMLElement): EncryptTextData {
  const read = (field: keyof typeof ATTRIBUTES) => element.getAttribute(ATTRIBUTES[field]) ?? "";
  const [realText, prompt] = [read("realText"), read("prompt")];
  return {
    id: read("id"),
    ownerId: read("ownerId"),
    ...(realText && { realText }),
    hasPassword: read("hasPassword") === "1",
    ...(prompt && { prompt }),
    showPromptForAll: read("showPromptForAll") === "1",
    height: Number(read("height")) || ENCRYPT_TEXT_INIT_HEIGHT,
    mobileHeight: Number(read("mobileHeight")) || ENCRYPT_TEXT_MOBILE_INIT_HEIGHT,
  };
}
