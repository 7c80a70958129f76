/** The box types of the page, shared by all its editors. */
import { assert } from "../../../../commons/index.ts";
import type { BoxClass } from "./BoxClass.ts";

const classesByType = new Map<string, BoxClass>();
/** In the order of first registration, which decides when a text ends with several prefixes. */
const classesByPrefix = new Map<string, BoxClass>();

export function registerBoxType(type: string, boxClass: BoxClass): void {
  classesByType.set(type, boxClass);
  if (boxClass.prefix) classesByPrefix.set(boxClass.prefix, boxClass);
}

/** Nothing for a type that this editor doesn't know: a stored text may hold any. */
export function findBoxClass(type: string): BoxClass | undefined {
  return classesByType.get(type);
}

export function getBoxClassByType(type: string): BoxClass {
  const boxClass = findBoxClass(type);
  assert(boxClass, `unknown box type: ${type}`);
  return boxClass;
}

export function getBoxTypeByClass(boxClass: BoxClass): string {
  const entry = [...classesByType].find(([, registered]) => registered === boxClass);
  assert(entry, "box class is not registered");
  return entry[0];
}

export function getBoxByPrefix(prefix: string): BoxClass | undefined {
  return classesByPrefix.get(prefix);
}

/** Typing the type's prefix no longer triggers it. */
export function removeBoxPrefix(type: string): void {
  const boxClass = findBoxClass(type);
  if (boxClass?.prefix && classesByPrefix.get(boxClass.prefix) === boxClass) classesByPrefix.delete(boxClass.prefix);
}

export function getAllBoxPrefix(): string[] {
  return [...classesByPrefix.keys()];
}

export function getBoxClassByTextSuffix(text: string): BoxClass | undefined {
  return [...classesByPrefix].find(([prefix]) => text.endsWith(prefix))?.[1];
}
