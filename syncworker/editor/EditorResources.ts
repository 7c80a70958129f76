import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { z } from "zod";
import { base64ToBytes, bytesToBase64, delay, extensionOf, Logger, mediaTypeOf } from "../../base/index.ts";
import { FILE_REFUSED, type FileRefusal } from "../../sdk/index.ts";
import type { WorkerSession } from "../WorkerSession.ts";
import { fileHeaders, fileResponse } from "./fileResponse.ts";
import { type CacheDb, nameOfPath, openResourceDb, type ResourceRef } from "./resourceDb.ts";
import { type Delivery, ResourceQueue } from "./ResourceQueue.ts";
import { ResourceService } from "./ResourceService.ts";
import { WantedFiles } from "./WantedFiles.ts";

const RESOURCE_PATH = /^\/editor\/([\w-]+)\/([\w-]+)\/resources(?:\/([\w.-]+))?$/;
const DIAGRAM_HOST = /(^|\.)plantuml\.com$/;
const DIAGRAM_PATH = /\/plantuml\/svg\/(.+)$/;
/** The one resource that is not named by its content. */
const THUMBNAIL = "thumbnail";
const UNKNOWN_TYPE = "application/octet-stream";
/** How long an editor waits for the service. After that the queue goes on alone. */
const PATIENCE_MS = 3000;

const lookUp = z.object({ name: z.string().catch(""), size: z.number().catch(0) }).catch({ name: "", size: 0 });

/** With its dot, as the service will write it. */
function getExtension(fileName: string): string {
  return /\.[a-z\d]{1,10}$/.exec(fileName.toLowerCase())?.[0] ?? "";
}

/** A file's key is its hash. */
async function isFile(key: string, data: Blob): Promise<boolean> {
  const hash = await crypto.subtle.digest("SHA-256", await data.arrayBuffer());
  return bytesToBase64(new Uint8Array(hash)) === bytesToBase64(base64ToBytes(key));
}

/** A form, or for a large file the bytes alone, which then stream to the disk. */
async function readUpload(request: Request): Promise<{ hash: unknown; fileName: string; bytes?: BodyInit | null }> {
  const query = new URL(request.url).searchParams;
  const fileName = query.get("file-name");
  // Not every browser gives a request's body as a stream.
  if (fileName !== null)
    return { hash: query.get("file-hash"), fileName, bytes: request.body ?? (await request.blob()) };
  const form = await request.formData().catch(() => undefined);
  const [hash, file] = [form?.get("file-hash"), form?.get("file")];
  return file instanceof File ? { hash, fileName: file.name, bytes: file } : { hash, fileName: "" };
}

/**
 * Stands between the editors and the files of their notes: it answers reads from a cache, and keeps what is uploaded
 * until the editing service has it.
 */
export class EditorResources {
  readonly queue: ResourceQueue;
  readonly wanted: WantedFiles;
  readonly close: () => void;
  private readonly cache: CacheDb;
  private readonly service: ResourceService;
  /** By key: the players' files that are being fetched whole. */
  private readonly filling = new Set<string>();
  /** What this worker has looked up since it started, by note and file. */
  private readonly checked = new Set<string>();
  /** The files for which an editor still waits. It tells the user of a refusal itself. */
  private readonly awaited = new Set<ResourceRef>();

  constructor(private readonly session: WorkerSession) {
    const db = openResourceDb(session.context.platform);
    this.cache = db.cacheDb;
    this.service = new ResourceService(session);
    this.queue = new ResourceQueue(db.resQueueDb, db.cacheDb, this.service, (ref, answer) =>
      this.reportRefusal(ref, answer),
    );
    this.wanted = new WantedFiles(db.wanted, {
      isOwn: (ref) => this.service.isOwn(ref),
      fetch: (ref) => this.fetchAhead(ref),
      usedBytes: () => session.context.platform.usedBytes(),
    });
    this.close = () => {
      this.queue.stop();
      db.close();
    };
  }

  /** @returns Nothing for a request that is left to the network. */
  editorFetchEventListener(request: Request): Promise<Response> | undefined {
    const url = new URL(request.url);
    if (url.searchParams.has("online")) return undefined;
    if (DIAGRAM_HOST.test(url.hostname)) {
      const [, text] = DIAGRAM_PATH.exec(url.pathname) ?? [];
      const id = url.searchParams.get("id");
      return text && id ? this.handlePlantUMLRequest(url.href, id, bytesToHex(md5(utf8ToBytes(text)))) : undefined;
    }

    const [, appId, docId, name = ""] = RESOURCE_PATH.exec(url.pathname) ?? [];
    const isHandled = request.method === "POST" || (request.method === "GET" && name !== "");
    if (!appId || !docId || !isHandled || nameOfPath(name) === THUMBNAIL) return undefined;
    return this.answer(request, { baseURL: url.origin, appId, docId, hash: name });
  }

  private async answer(request: Request, ref: ResourceRef): Promise<Response> {
    if (!(await this.service.isOwn(ref))) return fetch(request);
    if (request.method === "GET") return this.handleResourceGet(ref, request.headers.get("Range") ?? undefined);
    return ref.hash ? this.handleResourceQuery(request, ref) : this.handleResourceCreate(request, ref);
  }

  private async deliver(ref: ResourceRef): Promise<Delivery> {
    const { delivery } = await this.queue.add(ref);
    return Promise.race([delivery, delay(PATIENCE_MS).then((): Delivery => "waiting")]);
  }

  private deliverForEditor(ref: ResourceRef): Promise<Delivery> {
    this.awaited.add(ref);
    return this.deliver(ref).finally(() => this.awaited.delete(ref));
  }

  private async reportRefusal({ appId, docId, hash }: ResourceRef, { status }: Response): Promise<void> {
    if ([...this.awaited].some((ref) => ref.hash === hash && ref.docId === docId)) return;
    const refusal: FileRefusal = { type: FILE_REFUSED, kbGuid: appId, docGuid: docId, isTooLarge: status === 413 };
    await this.session.context.platform.postToPages(refusal);
  }

  /** The file is on the disk before anything is sent, so only the service's refusal can fail it. */
  private async handleResourceCreate(request: Request, note: ResourceRef): Promise<Response> {
    const { hash, fileName, bytes } = await readUpload(request);
    if (!bytes || typeof hash !== "string" || !/^[\w-]+$/.test(hash))
      return new Response("error, file, file-size, file-hash must exists", { status: 500 });

    const name = hash + getExtension(fileName);
    const wasCached = (await this.cache.get(hash)) !== undefined;
    if (!wasCached) await this.cache.put(hash, mediaTypeOf(name) || UNKNOWN_TYPE, bytes);
    const delivery = await this.deliverForEditor({ ...note, hash: name });
    if (!(delivery instanceof Response)) return Response.json([name]);
    if (!wasCached) await this.cache.delete(hash);
    // The editor tells the user why.
    return new Response(await delivery.text(), { status: delivery.status });
  }

  /** Asked before an upload, with the file's name and size, and for each file of what is pasted from another note. */
  private async handleResourceQuery(request: Request, asked: ResourceRef): Promise<Response> {
    const { name: fileName, size } = lookUp.parse(await request.json().catch(() => undefined));
    const key = nameOfPath(asked.hash);
    const cached = await this.cache.get(key);
    const ownExtension = !fileName && cached && extensionOf(cached.contentType);
    const extension = getExtension(asked.hash) || (ownExtension ? `.${ownExtension}` : getExtension(fileName));
    const ref = { ...asked, hash: key + extension };

    if (size > 0 && !cached) {
      // Nothing to queue yet: without a confirmation the upload follows.
      const answer = await Promise.race([this.service.query(ref).catch(() => undefined), delay(PATIENCE_MS)]);
      return Response.json(answer?.ok ? await answer.json() : []);
    }
    const delivery = await (size > 0 ? this.deliverForEditor(ref) : this.deliver(ref));
    return Response.json(delivery === "held" || (delivery === "waiting" && cached) ? [ref.hash] : []);
  }

  private async handleResourceGet(ref: ResourceRef, range: string | undefined): Promise<Response> {
    const key = nameOfPath(ref.hash);
    const cached = await this.cache.get(key);
    if (cached) void this.bringBack(ref).catch((err: unknown) => Logger.error("can't check a file", { err }));
    const typeByName = mediaTypeOf(ref.hash);
    if (cached) return fileResponse(cached.data, typeByName || cached.contentType, range);

    const response = await this.service.read(ref, range).catch(() => undefined);
    if (!response) return new Response("no token", { status: 403 });
    const contentType = response.headers.get("Content-Type") ?? UNKNOWN_TYPE;
    if (response.ok && !range) {
      // Through the disk, so that a large file is never in memory.
      const stored = await this.store(key, response);
      // The service doesn't take the time to check a large drawing, and calls it a download.
      if (stored) return fileResponse(stored, typeByName || contentType);
      // The disk is full, or the connection was lost. The file can be shown all the same.
      return this.passOn(await this.service.read(ref));
    }
    if (response.ok) void this.fill(ref, key);
    return this.passOn(response);
  }

  /** After a server was put back to an older backup, the files of a note follow the note when somebody opens it. */
  private async bringBack(ref: ResourceRef): Promise<void> {
    const key = `${ref.docId}/${ref.hash}`;
    if (this.checked.has(key)) return;
    this.checked.add(key);
    if (await this.service.mayLack(ref)) await this.queue.add(ref);
  }

  private passOn({ body, status, headers: received }: Response): Response {
    const headers = fileHeaders(received.get("Content-Type") ?? UNKNOWN_TYPE);
    for (const name of ["Content-Range", "Content-Length"]) {
      const value = status === 206 && received.get(name);
      if (value) headers.set(name, value);
    }
    return new Response(body, { status, headers });
  }

  private async store(key: string, response: Response): Promise<Blob | undefined> {
    try {
      const contentType = response.headers.get("Content-Type") ?? UNKNOWN_TYPE;
      if (contentType.startsWith("text/html")) {
        const page = await response.clone().blob();
        // It may be the login page of a hotel's network, which would hide the file for good.
        if (!(await isFile(key, page))) return page;
      }
      await this.cache.put(key, contentType, response.body);
      return (await this.cache.get(key))?.data;
    } catch (err) {
      Logger.error("failed to cache a resource", { err });
      return undefined;
    }
  }

  private async fetchAhead(ref: ResourceRef): Promise<boolean> {
    const key = nameOfPath(ref.hash);
    if (await this.cache.get(key)) return true;
    const response = await this.service.read(ref);
    if (response.status >= 500) throw new Error(`${response.status} in place of a file`);
    // Before it is stored, or a connection that is lost on the way would pass for a full disk.
    const bytes = await response.blob();
    // One that the service doesn't have shows a gap wherever the note is read.
    return !response.ok || (await this.store(key, new Response(bytes, response))) !== undefined;
  }

  /** A player asks for parts only. The whole is fetched beside them, to be at hand without a network. */
  private async fill(ref: ResourceRef, key: string): Promise<void> {
    if (this.filling.has(key)) return;
    this.filling.add(key);
    // After a failure the next read tries again.
    const response = await this.service.read(ref).catch(() => undefined);
    if (response?.ok) await this.store(key, response);
    this.filling.delete(key);
  }

  /** One entry for each diagram, replaced when its text changes. */
  private async handlePlantUMLRequest(address: string, id: string, digest: string): Promise<Response> {
    // The id comes with the address, and must not reach the entry of a resource.
    const key = `diagram:${id}`;
    const cached = await this.cache.get(key);
    if (cached?.meta?.md5 === digest) return fileResponse(cached.data, cached.contentType);
    const response = await this.session.context.platform.fetch(address, {});
    const contentType = response.headers.get("Content-Type") ?? "image/svg+xml";
    const bytes = await response.blob();
    if (response.ok) await this.cache.put(key, contentType, bytes, { md5: digest });
    const { body, headers } = await fileResponse(bytes, contentType);
    return new Response(body, { status: response.status, headers });
  }
}
