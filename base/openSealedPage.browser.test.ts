import { expect, onTestFinished, test } from "vitest";
import { openSealedPage } from "./openSealedPage.ts";

async function open(code: string) {
  const frame = document.createElement("iframe");
  onTestFinished(() => frame.remove());
  return { frame, sealed: await openSealedPage(frame, new Blob([code], { type: "text/javascript" }), 30_000) };
}

test("the passed script has no origin, reaches nothing, and can't lead its frame elsewhere", async () => {
  const { frame, sealed } = await open(`onmessage = async ({ source }) => {
    const image = Object.assign(new Image(), { src: "/packages/x.png" });
    const asked = [fetch("data:,"), image.decode(), import("data:text/javascript,")];
    const outcomes = await Promise.allSettled(asked);
    source.postMessage([origin, typeof RTCPeerConnection, ...outcomes.map(({ status }) => status)], "*");
    location = "http://localhost/";
  }`);
  const answer = new Promise((resolve) =>
    addEventListener("message", ({ source, data }) => source === sealed && resolve(data)),
  );
  const refusal = new Promise<SecurityPolicyViolationEvent>((resolve) =>
    frame.contentDocument?.addEventListener("securitypolicyviolation", resolve),
  );
  sealed?.postMessage("", "*");
  expect(await answer).toEqual(["null", "undefined", "rejected", "rejected", "rejected"]);
  expect((await refusal).effectiveDirective).toBe("frame-src");
});

test("a script that fails isn't waited for", async () => {
  expect((await open("missing()")).sealed).toBeUndefined();
});
