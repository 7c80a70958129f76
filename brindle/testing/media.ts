// A host that keeps files in memory, and whose uploads end when the test says so.
import { expect } from "vitest";
import { type DocBlock, type EmbedData, genId, imageKey } from "../../commons/index.ts";
import type { EditorOptions } from "../src/editor/EditorOptions.ts";
import { openEditor, type TestEditor } from "./openEditor.ts";

interface PendingUpload {
  file: File;
  report(percentage: number): void;
  /** The resource gets the file's name. */
  finish(): void;
  fail(): void;
}

/** A name such as "a-300x150.svg" gives a picture of that size. */
function drawPicture(name: string): string {
  const [, width = 40, height = 20] = /(\d+)x(\d+)/.exec(name) ?? [];
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><title>${name}</title></svg>`;
}

export function pictureFile(name: string): File {
  return new File([drawPicture(name)], name, { type: "image/svg+xml" });
}

export function embedBlock(embedType: string, embedData: EmbedData, fields: object = {}): DocBlock {
  return { id: genId(), type: "embed", embedType, embedData, align: "center", quoted: false, ...fields } as DocBlock;
}

/** A picture block as the editor stores it, with these widths for its pictures in turn. */
export function pictureBlock(sources: string[], widths: number[] = [], fields: object = {}): DocBlock {
  const data: EmbedData = { src: sources.join("|") };
  sources.forEach((source, index) => {
    data[imageKey(source, "comments")] = [];
    if (widths[index]) data[imageKey(source, "width")] = widths[index];
  });
  return embedBlock("image", data, fields);
}

export function embedDataOf(test: TestEditor, index: number): EmbedData {
  return test.stored(index).embedData as EmbedData;
}

/** Each block as its text, or as the source of its embed. */
export function sources(test: TestEditor): string[] {
  return test.editor.data().blocks.map((block, index) => {
    return block.type === "embed"
      ? `<${embedDataOf(test, index).src}>`
      : (test.editor.getBlockData(test.block(index)).text?.toPlainText() ?? "");
  });
}

export async function waitForPictures({ editor }: TestEditor): Promise<void> {
  await expect.poll(() => editor.rootContainer().querySelector("img.loading")).toBeNull();
}

/** Resources named "missing…" don't load. */
export async function openMediaEditor(content: (string | DocBlock)[], options: EditorOptions = {}) {
  const uploads: PendingUpload[] = [];
  const test = await openEditor(content, {
    disableLazyLoading: true,
    ...options,
    callbacks: {
      onBuildResourceUrl: (_editor, name) =>
        `data:image/svg+xml,${name.startsWith("missing") ? "" : encodeURIComponent(drawPicture(name))}`,
      onUploadResource: (_editor, file, onProgress) =>
        new Promise((resolve, reject) => {
          const report = (percentage: number) => onProgress(undefined, percentage);
          uploads.push({ file, report, finish: () => resolve(file.name), fail: () => reject(new Error("no network")) });
        }),
      ...options.callbacks,
    },
  });
  await waitForPictures(test);

  const nextUpload = async (): Promise<PendingUpload> => {
    await expect.poll(() => uploads.length).toBeGreaterThan(0);
    return uploads.shift() ?? nextUpload();
  };
  const finishUploads = async (count = 1) => {
    for (let done = 0; done < count; done++) (await nextUpload()).finish();
    await test.editor.waitForUploads();
  };
  return Object.assign(test, { nextUpload, finishUploads });
}
