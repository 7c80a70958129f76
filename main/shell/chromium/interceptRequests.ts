import { base64ToBytes, isDrawableFile, LARGE_BODY_MARK, Logger } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import type { LaunchOptions, ResponseHeaders } from "../Shell.ts";
import type { DevToolsSession, PausedRequest } from "./DevToolsPipe.ts";
import { type Answer, encode, SYNC_PATH } from "./pageProtocol.ts";
import { patternsExcept } from "./patternsExcept.ts";

const SYNC_URL = PAGE_ORIGIN + SYNC_PATH;

function rewrite({ request, responseHeaders }: PausedRequest, rewriteHeaders: LaunchOptions["rewriteHeaders"]) {
  if (!responseHeaders) return undefined;
  const headers: ResponseHeaders = Object.create(null) as ResponseHeaders;
  for (const { name, value } of responseHeaders) (headers[name] ??= []).push(value);
  const rewritten = rewriteHeaders(headers, request.headers.Referer ?? request.headers.Origin ?? "");
  return rewritten && Object.entries(rewritten).flatMap(([name, values]) => values.map((value) => ({ name, value })));
}

function allowsOurPages({ responseHeaders = [] }: PausedRequest): boolean {
  return responseHeaders.some(
    ({ name, value }) => /^access-control-allow-origin$/i.test(name) && value === PAGE_ORIGIN,
  );
}

/** A drawing of another host may hold up a window like any other, and only here can it be read. */
async function holdsUpWindows(browser: DevToolsSession, paused: PausedRequest): Promise<boolean> {
  const { requestId, responseStatusCode = 0, responseHeaders = [] } = paused;
  const isDrawing = responseHeaders.some(({ name, value }) => /^content-type$/i.test(name) && /svg/i.test(value));
  if (!isDrawing || responseStatusCode < 200 || responseStatusCode > 299) return false;
  const answer = await browser
    .call<{ body: string; base64Encoded: boolean }>("Fetch.getResponseBody", { requestId })
    // It has been cut short, or the window has gone.
    .catch(() => undefined);
  if (!answer) return true;
  const { body, base64Encoded } = answer;
  return !isDrawableFile(base64Encoded ? base64ToBytes(body) : new TextEncoder().encode(body));
}

/**
 * Rewrites the headers of responses, fails drawings that would hold up a window, and answers the pages' synchronous
 * requests. Done on the browser's session, it covers the sync worker without attaching to it, which would keep the worker
 * from ever being stopped.
 *
 * Our own hosts are left alone: an intercepted response waits for this process, and Chromium copies the whole body of
 * its request into the pipe, which makes a large upload many times slower and costs five times its size in memory. So
 * are requests with the mark of a large body, once their server has answered one with headers that need no rewriting.
 */
export async function interceptRequests(
  browser: DevToolsSession,
  { hostPorts, rewriteHeaders }: LaunchOptions,
  answerSync: (payload: string) => Promise<Answer>,
  isForeignPage: (targetId: string) => boolean,
): Promise<void> {
  const selfSufficient = new Set<string>();
  const enable = () => {
    const others = patternsExcept(Object.keys(hostPorts), [...selfSufficient]);
    return browser.call("Fetch.enable", {
      patterns: [
        { urlPattern: SYNC_URL, requestStage: "Request" },
        ...others.map((urlPattern) => ({ urlPattern, requestStage: "Response" })),
        // A link that a Mac gives to us goes on to another browser, and one to sign in with opens only once. All requests for
        // pages wait for that, those at our own hosts too.
        ...(process.platform === "darwin" ? [{ resourceType: "Document", requestStage: "Request" }] : []),
      ],
    });
  };

  browser.events.on("Fetch.requestPaused", async (paused) => {
    const { requestId, request, responseStatusCode, responseStatusText } = paused;
    if (request.url === SYNC_URL) {
      const parts = request.postDataEntries?.map(({ bytes = "" }) => Buffer.from(bytes, "base64")) ?? [];
      const body = Buffer.from(encode(await answerSync(Buffer.concat(parts).toString()))).toString("base64");
      return browser.post("Fetch.fulfillRequest", { requestId, responseCode: 200, body });
    }
    if (isForeignPage(paused.frameId)) return browser.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    // Any note can name a picture that is called like that.
    const isUpload = request.method !== "GET" && request.url.endsWith(LARGE_BODY_MARK);
    if (isUpload && allowsOurPages(paused)) {
      selfSufficient.add(new URL(request.url).origin);
      // Before the answer goes on, since the upload follows it.
      await enable().catch((err: unknown) => Logger.error("failed to leave large uploads alone", { err }));
    }
    if (await holdsUpWindows(browser, paused))
      return browser.post("Fetch.failRequest", { requestId, errorReason: "BlockedByResponse" });
    const responseHeaders = rewrite(paused, rewriteHeaders);
    if (!responseHeaders) return browser.post("Fetch.continueRequest", { requestId });
    const responsePhrase = responseStatusText || "OK";
    browser.post("Fetch.continueResponse", {
      requestId,
      responseCode: responseStatusCode,
      responsePhrase,
      responseHeaders,
    });
  });
  await enable();
}
