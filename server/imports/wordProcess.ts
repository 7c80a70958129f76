// A process that reads one Word file and ends. Its packages follow whatever the file says, in circles and without a
// bound for memory; here that ends nobody but this process.
import { createHash } from "node:crypto";
import mime from "mime";
import { extensionOf, toClientHash } from "../editing/Resources.ts";
import { ApiError } from "../http/ApiError.ts";
import { limitOwnTime } from "../limitOwnTime.ts";
import type { WordAnswer, WordPicture, WordRequest } from "./readWordApart.ts";
import { readWordFile } from "./readWordFile.ts";

limitOwnTime();

async function read({ bytes, title }: WordRequest): Promise<WordAnswer> {
  const pictures: WordPicture[] = [];
  try {
    const data = await readWordFile(Buffer.from(bytes), title, async (picture, contentType) => {
      // The file names its pictures' types itself, and must not get a page or a program served that way.
      const extension = extensionOf(`.${(contentType.startsWith("image/") && mime.getExtension(contentType)) || ""}`);
      pictures.push({ bytes: picture, extension });
      return toClientHash(createHash("sha256").update(picture).digest("hex")) + extension;
    });
    return { data, pictures };
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    const { code, message, extern } = error;
    return { refusal: { code, message, extern } };
  }
}

process.once("message", (request: WordRequest) => {
  void read(request).then((answer) => process.send?.(answer, () => process.exit()));
});
