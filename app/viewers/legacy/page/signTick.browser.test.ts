import { expect, test } from "vitest";
import { setUserAvatar, signTick } from "./signTick.ts";

test("a tick is signed once, by whoever made it last, and loses its signature when it is taken back", () => {
  const line = document.createElement("div");
  line.innerHTML = '<input type="checkbox"><img src="data:,chart"> Order paper';
  const tick = (checked: boolean) => {
    signTick(Object.assign(line.querySelector("input") ?? expect.unreachable(), { checked }));
    return [...line.querySelectorAll("img")].map(({ src }) => src);
  };
  setUserAvatar("data:,ann");
  expect(tick(true)).toEqual(["data:,ann", "data:,chart"]);
  setUserAvatar("data:,bo");
  expect(tick(true)).toEqual(["data:,bo", "data:,chart"]);
  expect(tick(false)).toEqual(["data:,chart"]);
});
