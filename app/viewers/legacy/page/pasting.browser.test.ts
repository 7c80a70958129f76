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

test("words are pasted without the line breaks that the clipboard puts around them", () => {
  document.body.innerHTML = "<p contenteditable>Paragraph</p>";
  const paragraph = document.querySelector("p");
  getSelection()?.collapse(paragraph?.firstChild ?? null, 4);
  const data = new DataTransfer();
  data.setData("text/plain", "bold");
  data.setData("text/html", "<html><body>\r\n<!--StartFragment--><b>bold</b><!--EndFragment-->\r\n</body>\r\n</html>");
  insertTransfer(data);
  expect(paragraph?.innerHTML).toBe("Para<b>bold</b>graph");
});
