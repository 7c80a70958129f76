import { expect } from "vitest";
import { type BoxData, type DocBlock, genId } from "../../commons/index.ts";
import { isBoxData } from "../src/blocks/box/boxData.ts";
import type { EditorOptions } from "../src/editor/EditorOptions.ts";
import type { TestEditor } from "./openEditor.ts";
import { sampleCallbacks } from "./sampleSuggestions.ts";

/** Options under which every trigger works. */
export function withSuggestions({ callbacks, ...options }: EditorOptions = {}): EditorOptions {
  const quickInsertMenuTrigger = { "/": true, "+": true, "、": true };
  return { quickInsertMenuTrigger, ...options, callbacks: { ...sampleCallbacks, ...callbacks } };
}

/** A paragraph of texts and boxes. */
export function lineOf(...parts: (string | { type: string; [field: string]: unknown })[]): DocBlock {
  const text = parts.map((part) =>
    typeof part === "string" ? { insert: part } : { insert: " ", attributes: { box: true, id: genId(), ...part } },
  );
  return { id: genId(), type: "text", text };
}

export function storedBoxes(e: TestEditor, index = 0): BoxData[] {
  return (e.stored(index).text ?? []).filter(isBoxData).map((run) => run.attributes);
}

/** The names in the suggestion list, once they are these. */
export async function expectSuggestions(...names: string[]): Promise<void> {
  const rows = () => [...document.querySelectorAll(".suggest-item-text, .quick-insert-item-name")];
  await expect.poll(() => rows().map((row) => row.textContent)).toEqual(names);
}

/** Waits for the element. */
export async function shown<Found extends HTMLElement = HTMLElement>(selector: string): Promise<Found> {
  await expect.poll(() => document.querySelector(selector), { message: selector }).not.toBeNull();
  return document.querySelector(selector) as Found;
}

export async function expectFocusOn(selector: string): Promise<void> {
  await expect.poll(() => document.activeElement?.matches(selector), { message: `focus on ${selector}` }).toBe(true);
}
