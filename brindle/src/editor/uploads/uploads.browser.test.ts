import { expect, test, vi } from "vitest";
import { imageKey } from "../../../../commons/index.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import type { EditorOptions } from "../EditorOptions.ts";

const BASE = "https://host/editor/test-kb/test-note/resources";

test.each<{ options: EditorOptions; type: string; outcome: string; reports: number }>([
  { options: { maxSize: { all: 1 } }, type: "video", outcome: "video", reports: 0 },
  { options: { maxSize: { all: 1 } }, type: "drawio", outcome: "MaxMediaSize-drawio", reports: 1 },
  { options: { allowedFiles: ["png"] }, type: "video", outcome: "NotAllowedFile", reports: 1 },
  { options: { allowedMedias: { video: ["avi"] } }, type: "video", outcome: "video", reports: 0 },
  {
    options: { allowedMedias: { video: ["mp4"] }, unknownMediaToOffice: true },
    type: "video",
    outcome: "office",
    reports: 1,
  },
])("a file for $type under $options gives $outcome", async ({ options, type, outcome, reports }) => {
  const onError = vi.fn();
  const { editor } = await openEditor([""], { ...options, callbacks: { onError } });
  const verify = async () => editor.verifyUploadFile(new File(["bytes"], "film.AVI"), type);
  expect(await verify().catch((error: { code: string }) => error.code)).toBe(outcome);
  expect(onError).toHaveBeenCalledTimes(reports);
});

test("names become addresses and back; states and addresses stay as they are", async () => {
  const picture = {
    id: "_p",
    type: "embed",
    embedType: "image",
    embedData: { src: "a b.png|data:,x", [imageKey("a b.png", "fileName")]: "Sea.png" },
  };
  const { editor } = await openEditor([picture], { serverUrl: "wss://host/editor" }, { token: "T" });
  expect(["loading", "error"].map((name) => editor.buildResourceUrl(name))).toEqual(["loading", `${BASE}/error`]);
  const url = editor.buildResourceUrl("a/b.png", "my file\ud83d", { withToken: true });
  expect([url, editor.resourceNameFromUrl(url)]).toEqual([
    `${BASE}/a%2Fb.png?token=T&fileName=my%20file%EF%BF%BD`,
    "a%2Fb.png",
  ]);
  expect(editor.getAllImages()).toEqual([
    { id: "_p", src: `${BASE}/a%20b.png`, fileName: "Sea.png" },
    { id: "_p", src: "data:,x", fileName: "" },
  ]);
});
