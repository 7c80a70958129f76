import { contentTypeOf, isDrawableFile, servedType, toErrorMessage } from "../base/index.ts";
import {
  constants,
  type Container,
  type DataEntity,
  HtmlTools,
  NOTE_RESOURCE_POLICY,
  notePagePolicy,
  OrvSdkError,
  OrvTools,
} from "../sdk/index.ts";
import type { WorkerSession } from "./WorkerSession.ts";

const NOTE_PATH = "/ks/note/view";
const LOG_CLASS = { class: "FetchInterceptor" };

/** One file of a note, as a frame asks for it. */
interface NoteFileRequest {
  url: URL;
  kbGuid: string;
  docGuid: string;
  fileType: "html" | "cover" | "resource";
  /** As it stands in the path, so still percent-encoded. */
  filename: string;
}

/**
 * Answers the pages of HTML notes, their covers and their resources from the local store, downloading what is missing.
 * @returns Nothing for any other request. The answer never rejects: a failure is an answer with a text.
 */
export function fetchInterceptor(session: WorkerSession, request: Request): Promise<Response> | undefined {
  const url = new URL(request.url);
  const path = url.pathname.replace(/^\/xapp/, "").replace(/^\/mapp/, "");
  if (!path.startsWith(NOTE_PATH) || request.method.toUpperCase() !== "GET") return undefined;
  const file = parseNotePath(url, path);
  return file
    ? answer(session, file)
    : Promise.resolve(refusal(400, `intercepted by sdk, invalid url: ${request.url}`));
}

function parseNotePath(url: URL, path: string): NoteFileRequest | undefined {
  const [kbGuid = "", docGuid = "", kind, name = ""] = path.split("/").slice(4);
  const note = { url, kbGuid, docGuid };
  if (kind === "index_files") return { ...note, fileType: "resource", filename: name };
  if (kind === "cover") return { ...note, fileType: "cover", filename: constants.DocCover };
  return kind === constants.IndexHtml ? { ...note, fileType: "html", filename: kind } : undefined;
}

async function answer(session: WorkerSession, file: NoteFileRequest): Promise<Response> {
  const { url, kbGuid, docGuid } = file;
  let container: Container | undefined;
  try {
    const user = await session.findUser();
    const account = session.context.getAccount();
    if (!user || !account) return refusal(500, "no user");
    const kb = await user.get("kb.service").getKb(kbGuid);
    OrvSdkError.assert(kb, `no kb: ${kbGuid}`);
    container = session.context.getKbContainer(account, kb);
    container.get("common.logger").debug(`intercept url: ${url.href}`, LOG_CLASS);

    try {
      await container.get("doc.service").getDoc(kbGuid, docGuid);
    } catch (failure) {
      return refusal(404, `no doc, msg: ${toErrorMessage(failure)}`);
    }
    const found = await readFile(container, file);
    return found ? await fileResponse(file, found) : refusal(404, "no file");
  } catch (err) {
    container?.get("common.logger").error(JSON.stringify(file), { ...LOG_CLASS, err });
    return refusal(500, `sdk internal error: ${toErrorMessage(err)}, logger: ${Boolean(container)}`);
  }
}

async function readFile(container: Container, file: NoteFileRequest): Promise<DataEntity | undefined> {
  const { kbGuid, docGuid, fileType, filename } = file;
  const docs = container.get("doc.service");
  container.get("common.logger").debug(`get doc: ${docGuid} ${fileType}: ${filename}`, LOG_CLASS);
  if (fileType === "html") return docs.getHtml(kbGuid, docGuid);
  if (fileType === "cover") return unlessMissing(docs.getCoverImage(kbGuid, docGuid));

  // A browser encodes the blank or Chinese character in a name; a few names are stored in that encoded form.
  const names = [...new Set([filename, decoded(filename)])];
  for (const name of names) {
    if (await docs.hasResource(kbGuid, docGuid, name)) return unlessMissing(docs.getResource(kbGuid, docGuid, name));
  }
  for (const name of names) {
    const downloaded = await unlessMissing(docs.getResource(kbGuid, docGuid, name));
    if (downloaded) return downloaded;
  }
  return undefined;
}

async function unlessMissing(reading: Promise<DataEntity>): Promise<DataEntity | undefined> {
  try {
    return await reading;
  } catch (failure) {
    const { code } = OrvSdkError.from(failure);
    if (code === OrvSdkError.Code.NotFound || code === OrvSdkError.ServerCode.NotExistError) return undefined;
    throw failure;
  }
}

function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    // A lone "%" belongs to the name.
    return name;
  }
}

async function fileResponse({ url, fileType, filename }: NoteFileRequest, { data }: DataEntity): Promise<Response> {
  const contentType = contentTypeOf(filename) || "image/*";
  if (fileType !== "html") {
    const type = await servedType(contentType, () => Promise.resolve(isDrawableFile(new Uint8Array(data))));
    return respond(200, data, type, NOTE_RESOURCE_POLICY);
  }
  const page = await HtmlTools.html2result(OrvTools.arrayBufferToString(data), url.searchParams);
  return respond(200, page, contentType, notePagePolicy(url.origin));
}

function refusal(status: number, text: string): Response {
  return respond(status, text, "text/plain; charset=utf-8", NOTE_RESOURCE_POLICY);
}

/** A note may come from anybody and is shown on the application's own origin, so no answer goes without a policy. */
function respond(status: number, body: BodyInit, contentType: string, policy: string): Response {
  const headers = {
    "Content-Type": contentType,
    "Content-Security-Policy": policy,
    "X-Content-Type-Options": "nosniff",
  };
  return new Response(body, { status, headers });
}
