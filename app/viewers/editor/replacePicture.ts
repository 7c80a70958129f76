import { type EmbedData, imageKey } from "../../../commons/index.ts";

interface OldPicture {
  source: string;
  /** Decides between pictures of one source. */
  index: number;
  naturalWidth: number;
}

interface NewPicture {
  source: string;
  file: Pick<File, "name" | "size" | "type">;
  width: number;
  height: number;
}

/**
 * The data of a picture block with one picture replaced. It keeps its title, link and comments and is shown at the same
 * scale; the other pictures of its row are untouched.
 * @throws When the block no longer has the old picture.
 */
export function replacePicture(data: EmbedData, old: OldPicture, next: NewPicture): EmbedData {
  const sources = String(data.src ?? "").split("|");
  const index = sources[old.index] === old.source ? old.index : sources.indexOf(old.source);
  if (index < 0) throw new Error("the picture is no longer in its block");
  sources[index] = next.source;

  const result: EmbedData = { ...data, src: sources.join("|") };
  for (const field of ["title", "alt", "link", "comments", "width", "height"]) {
    const key = imageKey(old.source, field);
    if (!sources.includes(old.source)) delete result[key];
    if (key in data && field !== "width" && field !== "height") result[imageKey(next.source, field)] = data[key];
  }

  const scale = Number(data[imageKey(old.source, "width")]) / old.naturalWidth;
  if (Number.isFinite(scale) && scale > 0) {
    for (const side of ["width", "height"] as const)
      result[imageKey(next.source, side)] = Math.max(Math.round(next[side] * scale), 1);
  }
  const { name: fileName, size: fileSize, type: fileType } = next.file;
  return sources.length === 1 ? { ...result, fileName, fileSize, fileType } : result;
}
