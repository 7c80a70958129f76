import { expect, onTestFinished } from "vitest";
import { type DocBlock, type EmbedData, genId } from "../../commons/index.ts";
import { getChildEmbed } from "../src/blocks/Embed.ts";
import type { EditorCallbacks } from "../src/editor/EditorCallbacks.ts";
import type { TestEditor } from "./openEditor.ts";

export function embedOf(embedType: string, embedData: EmbedData = {}): DocBlock {
  return { id: genId(), type: "embed", embedType, embedData };
}

/** The embed's element, once it has finished drawing. */
export async function drawnEmbed(e: TestEditor, index = 0): Promise<HTMLElement> {
  const element = getChildEmbed(e.block(index));
  await expect.poll(() => element.classList.contains("loading")).toBe(false);
  return element;
}

/** An address that answers with the content whatever is appended to it. */
export function serveAnything(content: string, type: string): string {
  const address = URL.createObjectURL(new Blob([content], { type }));
  onTestFinished(() => URL.revokeObjectURL(address));
  return `${address}#`;
}

/** A host that keeps uploads under the names "0.svg", "1.svg" and so on. */
export function keepUploads(): { files: File[]; callbacks: EditorCallbacks } {
  const files: File[] = [];
  const callbacks: EditorCallbacks = {
    onUploadResource: (_editor, file) => `${files.push(file) - 1}.svg`,
    onBuildResourceUrl: (_editor, name) => URL.createObjectURL(files[Number.parseInt(name, 10)] ?? new Blob()),
  };
  return { files, callbacks };
}

export function storedData(e: TestEditor): EmbedData {
  return e.stored(0).embedData as EmbedData;
}
