import type { MessageData } from "../core/EventMessageEntity.ts";
import type { DocEntity } from "../doc/DocEntity.ts";
import type { CreateDocParams } from "../doc/DocWriter.ts";
import { signUp, type TestDevice } from "./TestDevice.ts";

const ignore = () => Promise.resolve(false);

/** Uploads the personal knowledge base's changes in the sync's order, and gives the reported refusals. */
export async function upload({ container, kbGuid }: TestDevice): Promise<MessageData[]> {
  const refusals: MessageData[] = [];
  const send = ({ message }: { message: MessageData }) => void refusals.push(message);
  await container
    .get("deleted.service")
    .uploadDeleted(100, { onDocDeleted: ignore, send, syncEditorDoc: ignore, sendFiles: async () => {} });
  await container.get("tag.service").uploadTags(kbGuid, send);
  await container.get("doc.service").uploadDocuments(kbGuid, send, ignore, ignore);
  await container.get("attachment.service").uploadAttachments(kbGuid, send);
  await container.get("doc.param.service").uploadDocParams(kbGuid, send);
  return refusals;
}

/** Downloads the first page of each kind of object; no cursors are kept. */
export async function download({ container, kbGuid }: TestDevice): Promise<void> {
  await container.get("deleted.service").downloadDeleted(kbGuid, 0, 200, ignore);
  await container.get("tag.service").downloadTags(kbGuid, 0, 200);
  await container.get("doc.service").downloadDocuments(kbGuid, 0, 200, ignore);
  await container.get("attachment.service").downloadAttachments(kbGuid, 0, 200);
  await container.get("doc.param.service").downloadDocParams(kbGuid, 0, 200);
}

export async function carry(from: TestDevice, to: TestDevice): Promise<void> {
  await upload(from);
  await download(to);
}

export async function newDevice(serverUrl: string): Promise<TestDevice> {
  const device = await signUp(serverUrl);
  await device.markSynced();
  return device;
}

/** Two devices of a new user, both counting as synced. */
export async function twoDevices(serverUrl: string): Promise<[TestDevice, TestDevice]> {
  const first = await newDevice(serverUrl);
  const second = await first.signInElsewhere();
  await second.markSynced();
  return [first, second];
}

export function noteFields({ kbGuid }: TestDevice, fields: Partial<CreateDocParams> = {}): CreateDocParams {
  return { kbGuid, category: "/My Notes/", title: "note", html: "<p>one</p>", ...fields };
}

export function addNote(device: TestDevice, fields?: Partial<CreateDocParams>): Promise<DocEntity> {
  return device.kb.docApi.createDoc(noteFields(device, fields));
}

/** Runs `action` once, when the server has answered the next request with such a method and address, and the caller doesn't know yet. */
export function beforeAnswer({ machine }: TestDevice, part: string, action: () => Promise<unknown>): void {
  const { network } = machine;
  let pending = true;
  machine.network = async (url, init) => {
    const isNext = pending && `${init.method} ${url}`.includes(part);
    if (isNext) pending = false;
    const response = await network(url, init);
    if (isNext) await action();
    return response;
  };
}

export function openBytes({ machine, account }: TestDevice): Promise<Cache> {
  return machine.storage.caches.open(`orv-note-resource-${account.userGuid}`);
}

/** The ids of the objects whose bytes the device holds, sorted. */
export async function cachedIds(device: TestDevice): Promise<string[]> {
  const requests = await (await openBytes(device)).keys();
  return requests.map(({ url }) => decodeURIComponent(new URL(url).pathname.split("/").at(-1) ?? "")).sort();
}

/** As when the browser needs the space. */
export async function evictCache(device: TestDevice): Promise<void> {
  const cache = await openBytes(device);
  for (const request of await cache.keys()) await cache.delete(request);
}

export const bytesOf = (text: string) => new TextEncoder().encode(text);
export const textOf = (bytes: Uint8Array) => new TextDecoder().decode(bytes);
