import { expect, onTestFinished, test } from "vitest";
import { moveRangeToPoint } from "./moveRangeToPoint.ts";

test("the caret goes to the letter at the point, and stays there for a point outside any text", () => {
  const line = document.body.appendChild(Object.assign(document.createElement("p"), { textContent: "abcdef" }));
  onTestFinished(() => line.remove());
  const text = line.firstChild ?? expect.unreachable("no text");
  const letter = new Range();
  letter.setStart(text, 3);
  letter.setEnd(text, 4);
  const { x, y, height } = letter.getBoundingClientRect();

  expect([moveRangeToPoint(x + 1, y + height / 2), moveRangeToPoint(-50, -50)]).toEqual([true, false]);
  const selection = getSelection();
  expect([selection?.anchorNode, selection?.anchorOffset, selection?.isCollapsed]).toEqual([text, 3, true]);
});
