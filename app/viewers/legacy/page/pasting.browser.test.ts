import { expect, test } from "vitest";
import { createEnvelopePrefix } from "../../../../commons/index.ts";
import { insertTransfer } from "./pasting.ts";

test("a copied link to a note is pasted as the note's title", () => {
  document.body.innerHTML = "<div contenteditable><p>one</p><p>two</p></div>";
  getSelection()?.collapse(document.querySelector("p"), 1);
  const data = new DataTransfer();
  data.setData("text/plain", "Trip");
  data.setData("text/html", createEnvelopePrefix({ blocks: [], meta: {}, comments: {} }, "span"));
  insertTransfer(data);
  expect([...document.querySelectorAll("p")].map(({ innerHTML }) => innerHTML)).toEqual(["oneTrip", "two"]);
});
