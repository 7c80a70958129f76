import { expect, onTestFinished, test } from "vitest";
import { launchDesktop } from "./testing/launchDesktop.ts";

/** A note of the page's own, so that nobody has to sign in. */
const OPEN_EDITOR = `Brindle.createEditorPromise(
  document.body.appendChild(document.createElement("div")),
  { initLocalData: Brindle.markdown2Doc("~~~python\\ndef sound(): pass\\n~~~") },
  { appId: "kb", docId: "note", userId: "ann", displayName: "Ann", permission: "w", token: "" },
).then(() => {})`;

test("code is coloured in the built application, under its policy and from its own files", async () => {
  const desktop = await launchDesktop();
  onTestFinished(() => desktop.dispose());
  const { page } = desktop;
  await expect.poll(() => page.evaluate(() => "Brindle" in window)).toBe(true);
  await page.evaluate(OPEN_EDITOR);
  await expect.poll(() => page.locator(".style-keyword").allTextContents()).toEqual(["def", "pass"]);
});
