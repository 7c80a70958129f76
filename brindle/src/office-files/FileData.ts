import { asSize, asText } from "../blocks/box/storedFields.ts";

/** An attached file, as an office embed and a file box both store it. */
export type FileData = { src: string; fileName: string; fileSize: number; fileType: string };

/** Stored fields come from anybody. */
export function toFileData({ src, fileName, fileSize, fileType }: Record<string, unknown>): FileData {
  return { src: asText(src), fileName: asText(fileName), fileSize: asSize(fileSize) ?? 0, fileType: asText(fileType) };
}
