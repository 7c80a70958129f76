import { expect, onTestFinished, test } from "vitest";
import { openSealedPage } from "./openSealedPage.ts";

function createFrame(): HTMLIFrameElement {
  const frame = document.createElement("iframe");
  onTestFinished(() => frame.remove());
  return frame;
}

async function open(code: string, frame = createFrame()) {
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

test("a foreign window's message runs nothing", async () => {
  const foreign = createFrame();
  foreign.srcdoc = `<script>
    const code = new Blob(["parent.parent.postMessage('forged', '*')"], { type: "text/javascript" });
    var forge = (target) => target.postMessage(code, "*");
  </script>`;
  document.body.append(foreign);
  await new Promise((resolve) => foreign.addEventListener("load", resolve));
  const forge = Reflect.get(foreign.contentWindow ?? {}, "forge") as (target?: Window) => void;

  const frame = createFrame();
  // The page passes its own code right after this.
  frame.addEventListener("load", () => forge(frame.contentWindow?.[0]));
  const { sealed } = await open("onmessage = ({ data }) => parent.parent.postMessage(data, '*')", frame);
  expect(sealed).toBeDefined();
  const answer = new Promise((resolve) =>
    addEventListener("message", ({ source, data }) => source === sealed && resolve(data)),
  );
  forge(sealed);
  sealed?.postMessage("own", "*");
  expect(await answer).toBe("own");
});

test("a page that a foreign site has led elsewhere gets nothing", async () => {
  const frame = createFrame();
  const opening = open("", frame);
  // Whoever shows our page in a frame can do so.
  const answering = "<script>onmessage = () => parent.parent.postMessage(true, '*')</script>";
  frame.contentWindow?.location.replace(`data:text/html,<iframe srcdoc="${answering}"></iframe>`);
  expect((await opening).sealed === undefined).toBe(true);
});
