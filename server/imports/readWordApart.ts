import type { DocData } from "../../commons/index.ts";
import { askProcess } from "../askProcess.ts";
import { ApiError } from "../http/ApiError.ts";

export interface WordRequest {
  bytes: Uint8Array;
  title: string;
}

export interface WordPicture {
  bytes: Uint8Array;
  extension: string;
}

export interface WordContent {
  data: DocData;
  pictures: WordPicture[];
}

export type WordAnswer = WordContent | { refusal: { code: number; message: string; extern: string } };

/** Reads a Word file in a process of its own, which is ended when it takes too much time or memory. */
export async function readWordApart(request: WordRequest): Promise<WordContent> {
  const answer = await askProcess<WordAnswer>(import.meta.url, "wordProcess", request);
  if (!answer) throw ApiError.invalid("The file takes too much time or memory to be read");
  if (!("refusal" in answer)) return answer;
  const { code, message, extern } = answer.refusal;
  throw new ApiError(code, message, extern);
}
