import { expect, test } from "vitest";
import { imageKey } from "../../../commons/index.ts";
import { replacePicture } from "./replacePicture.ts";

const old = { source: "b.jpg", index: 0, naturalWidth: 1000 };
const next = { source: "c.png", file: new File([], "1.png"), width: 400, height: 600 };

test("a picture that has moved in its row is replaced with its fields and scale, and its neighbour stays", () => {
  const neighbour = { [imageKey("a.jpg", "width")]: 70 };
  const fields = (source: string, width: number, height: number) => ({
    [imageKey(source, "width")]: width,
    [imageKey(source, "height")]: height,
    [imageKey(source, "comments")]: ["c1"],
  });
  expect(replacePicture({ src: "a.jpg|b.jpg", ...neighbour, ...fields("b.jpg", 500, 300) }, old, next)).toEqual({
    src: "a.jpg|c.png",
    ...neighbour,
    ...fields("c.png", 200, 300),
  });
});

test("what somebody else has put in its place is not overwritten", () => {
  expect(() => replacePicture({ src: "a.jpg" }, old, next)).toThrow("no longer");
});
