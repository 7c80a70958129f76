import type { IncomingMessage } from "node:http";
import { pipeline } from "node:stream/promises";
import busboy from "busboy";
import mime from "mime";
import { z } from "zod";
import { ApiError } from "../http/ApiError.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import { explainFault } from "../store/explainFault.ts";
import type { FileStore } from "../store/FileStore.ts";
import { noteOf, type Admission } from "./Admission.ts";
import type { NoteKey } from "./DocStorage.ts";
import { failure, NOTE_PATH, type EditorRoutes } from "./EditorRoutes.ts";
import { toFrameAddress } from "./frameAddress.ts";
import { extensionOf, THUMBNAIL_NAME, toClientHash, type Resources } from "./Resources.ts";

const MAX_FILE_BYTES = 500 * 1024 * 1024;
const TOO_LARGE = 1027;
const TYPE_REFUSED = 1028;
/** Files that run when somebody opens them from a note. */
const PROGRAM_EXTENSIONS = new Set([".bat", ".cmd", ".com", ".exe", ".hta", ".lnk", ".msi", ".pif", ".scr", ".vbs"]);

const lookUp = z.object({ name: z.string().default("") });

interface Upload {
  claimedHash?: string;
  file?: { hash: string; extension: string };
  refusal?: Reply;
}

const tooLarge = () => failure(413, `the file is larger than ${MAX_FILE_BYTES} bytes`, TOO_LARGE);

/** Streams the form's file to disk. A refused one is read to its end all the same: browsers wait for that. */
async function receiveUpload(request: IncomingMessage, files: FileStore): Promise<Upload> {
  const upload: Upload = {};
  let storing: Promise<void> | undefined;
  try {
    const parser = busboy({
      headers: request.headers,
      defParamCharset: "utf8",
      limits: { files: 1, fields: 8, fieldSize: 1024, fileSize: MAX_FILE_BYTES + 1 },
    });
    parser.on("field", (name, value) => {
      if (name === "file-hash") upload.claimedHash = value;
      if (name === "file-size" && Number(value) > MAX_FILE_BYTES) upload.refusal = tooLarge();
    });
    parser.on("file", (_name, stream, { filename = "" }) => {
      const extension = extensionOf(filename);
      if (PROGRAM_EXTENSIONS.has(extension)) upload.refusal = failure(415, "upload file ext not allowed", TYPE_REFUSED);
      // The parser reports a form that breaks off; the stream would only say so again.
      stream.on("error", () => {});
      if (upload.refusal) return void stream.resume();
      storing = files.put(stream).then(({ hash, size }) => {
        if (size > MAX_FILE_BYTES) upload.refusal = tooLarge();
        upload.file = { hash, extension };
      });
      storing.catch((error: Error) => parser.destroy(error));
    });
    await pipeline(request, parser);
  } catch (error) {
    // A failure of our own disk is not the client's fault and is thrown as it is.
    if (explainFault(error)) throw error;
    if (request.complete) await storing;
    throw ApiError.invalid("The form is damaged");
  }
  await storing;
  return upload;
}

/** By its extension alone: fetching what users name would let them reach into the server's network. */
function recognizeLink(address: string): Reply {
  // An address that was typed without a scheme begins with "//".
  const whole = address.replace(/^\/\//, "https://");
  const url = URL.canParse(whole) ? new URL(whole) : undefined;
  if (url?.protocol !== "http:" && url?.protocol !== "https:") return failure(415, "unsupported address");
  const [kind = ""] = mime.getType(extensionOf(url.pathname))?.split("/") ?? [];
  if (["image", "video", "audio"].includes(kind)) return Reply.json({ url: address, type: kind });
  return Reply.json({ url: toFrameAddress(url) ?? address, type: "webpage" });
}

export function mountResourceRoutes(
  router: Router,
  routes: EditorRoutes,
  admission: Admission,
  resources: Resources,
  files: FileStore,
): void {
  const store = async (request: IncomingMessage, note: NoteKey, isThumbnail: boolean) => {
    const { claimedHash, file, refusal } = await receiveUpload(request, files);
    if (refusal) return refusal;
    if (!file || toClientHash(file.hash) !== claimedHash) return failure(400, "the file does not match its hash");
    const name = resources.add(note, file.hash, file.extension);
    if (isThumbnail) resources.setThumbnail(note, name);
    return [name];
  };
  routes.post("/resources", ({ call, note }) => store(call.request, note, false));
  routes.post("/resources/thumbnail", ({ call, note }) => store(call.request, note, true));

  routes.post("/resources/:hash", async ({ call, note, author }) => {
    const { name: fileName } = await call.json(lookUp);
    if (PROGRAM_EXTENSIONS.has(extensionOf(fileName)) || PROGRAM_EXTENSIONS.has(extensionOf(call.param("hash"))))
      return [];
    const name = resources.adopt(note, call.param("hash"), fileName, (holder) =>
      admission.mayOpen(author.userId, holder),
    );
    // What is lost here comes back from whoever asks: without a confirmation the upload follows.
    const resource = name && resources.find(note, name);
    return resource && files.has(resource.hash) ? [name] : [];
  });

  routes.get("/resources/external/:address", ({ call }) =>
    recognizeLink(Buffer.from(call.param("address"), "base64url").toString()),
  );

  router.get(`${NOTE_PATH}/resources/:name/preview/:page`, (call) =>
    admission.mayReadFiles(call) ? failure(415, "this server renders no previews") : failure(403, "user auth error"),
  );

  router.get(`${NOTE_PATH}/resources/:name`, (call) => {
    if (!admission.mayReadFiles(call)) return failure(403, "user auth error");
    const resource = resources.find(noteOf(call), call.param("name"));
    if (!resource) return failure(404, "no such resource");
    const path = files.path(resource.hash);
    // A browser's PDF viewer does not start in a sandbox, and gives the document nothing of our origin anyway.
    const reply =
      resource.type === "application/pdf" ? Reply.ownFile(path, resource.type) : Reply.file(path, resource.type);
    if (call.param("name") !== THUMBNAIL_NAME) reply.header("cache-control", "private, max-age=86400, immutable");
    return reply.named(call.query("fileName"), /^(?:audio|video)\//.test(resource.type) ? "inline" : "attachment");
  });
}
