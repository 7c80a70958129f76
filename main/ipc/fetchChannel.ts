import { mediaTypeOf } from "../../base/index.ts";
import type { MainContext } from "../start/MainContext.ts";
import { readClipboardPicture } from "../files/readClipboardPicture.ts";
import { toOutsideUrl } from "../start/toOutsideUrl.ts";
import { fetchForPage } from "../bridge/fetchForPage.ts";
import type { CorsFetchRequest, CorsFetchResult } from "../bridge/OrvApp.ts";
import { assert } from "./assert.ts";
import { handleApi } from "./handleApi.ts";

/** A request free of the pages' cross-origin limits. Of "file:" addresses it reads those that pasted pictures have. */
async function corsFetch(context: MainContext, request: CorsFetchRequest): Promise<CorsFetchResult> {
  assert(request.url);
  const url = new URL(request.url);
  if (url.protocol !== "file:") return fetchForPage({ ...request, url: toOutsideUrl(context, request.url) });
  const headers = { "Content-Type": mediaTypeOf(url.pathname) };
  return { data: await readClipboardPicture(url), status: 200, statusText: "OK", headers };
}

export function registerFetchChannel(context: MainContext): void {
  handleApi(context, "remote.corsFetch", (_sender, request: CorsFetchRequest) => corsFetch(context, request));
}
