import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import { mediaTypeOf } from "../../base/index.ts";
import type { MainContext } from "../start/MainContext.ts";
import { toOutsideUrl } from "../start/toOutsideUrl.ts";
import { fetchForPage } from "../bridge/fetchForPage.ts";
import type { CorsFetchRequest, CorsFetchResult } from "../bridge/OrvApp.ts";
import { assert } from "./assert.ts";
import { handleApi } from "./handleApi.ts";

/** A request free of the pages' cross-origin limits. It also reads "file:" addresses, as pasted pictures have them. */
async function corsFetch(context: MainContext, request: CorsFetchRequest): Promise<CorsFetchResult> {
  assert(request.url);
  const url = new URL(request.url);
  const path = url.protocol === "file:" ? fileURLToPath(url) : undefined;
  if (!path || !existsSync(path)) return fetchForPage({ ...request, url: toOutsideUrl(context, request.url) });
  return { data: await readFile(path), status: 200, statusText: "OK", headers: { "Content-Type": mediaTypeOf(path) } };
}

export function registerFetchChannel(context: MainContext): void {
  handleApi(context, "remote.corsFetch", (_sender, request: CorsFetchRequest) => corsFetch(context, request));
}
