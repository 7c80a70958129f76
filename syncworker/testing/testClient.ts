import { inject, onTestFinished } from "vitest";
import type { DocEntity } from "../../sdk/index.ts";
import { signUp, type TestDevice } from "../../sdk/testing/TestDevice.ts";
import { TestWorker } from "./TestWorker.ts";

/** A page and its worker. */
export interface TestClient {
  page: TestDevice;
  worker: TestWorker;
}

/** A client of a new user or, given another client, of the same user on a new machine. It hasn't synced yet. */
export async function openClient(sameUserAs?: TestClient): Promise<TestClient> {
  const page = await (sameUserAs ? sameUserAs.page.signInElsewhere() : signUp(inject("serverUrl")));
  const worker = new TestWorker(page.machine);
  onTestFinished(() => worker.stop());
  return { page, worker };
}

export function createNote({ page }: TestClient, title: string, fields: object = {}): Promise<DocEntity> {
  return page.kb.docApi.createDoc({
    kbGuid: page.kbGuid,
    title,
    category: "/My Notes/",
    html: `<p>${title}</p>`,
    ...fields,
  });
}

/** Runs the action once, between the server's answer to the next request whose method and address have this part and its arrival. */
export function duringRequest({ page }: TestClient, part: string, action: () => Promise<unknown>): void {
  const { machine } = page;
  const { network } = machine;
  machine.network = async (url, init) => {
    if (!`${init.method} ${url}`.includes(part)) return network(url, init);
    machine.network = network;
    const answer = await network(url, init);
    await action();
    return answer;
  };
}

/** The addresses that the client asks for from now on, without their server and the query that all have. */
export function watchRequests({ page }: TestClient): string[] {
  const requests: string[] = [];
  page.machine.network = (url, init) => {
    requests.push(url.slice(page.login.serverUrl.length).replace(/.clientType=.*/, ""));
    return fetch(url, init);
  };
  return requests;
}
