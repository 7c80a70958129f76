import { onTestFinished } from "vitest";
import { stretching } from "../src/blocks/container/Stretches.ts";

/** Nearly every step of a test then crosses the border of a stretch, and what the caret isn't near is skipped. */
export function useTinyStretches(): void {
  const usual = { ...stretching };
  onTestFinished(() => void Object.assign(stretching, usual));
  Object.assign(stretching, { minBlocks: 3, blocksPerStretch: 2, margin: "-50%" });
}
