import { useState } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { delay } from "../../../base/index.ts";
import { PopoverInfo } from "./PopoverInfo.tsx";

function Vanishing() {
  const [shown, setShown] = useState(true);
  return (
    <div>
      details
      {shown && (
        <button style={{ display: "block", height: 200 }} onClick={() => setShown(false)}>
          vanish
        </button>
      )}
    </div>
  );
}

test("it lets the pointer in, and closes also when what was under the pointer has gone", async () => {
  renderPage(
    <>
      <p>elsewhere</p>
      <PopoverInfo detailContent={<Vanishing />}>
        <span className="popover-anchor">trigger</span>
      </PopoverInfo>
    </>,
  );
  await page.getByText("trigger").hover();
  await page.getByText("vanish").click();
  await page.getByText("elsewhere").hover();
  await expect.element(page.getByText("details")).not.toBeInTheDocument();
});

test("a click in the details keeps them open when the trigger was clicked before", async () => {
  renderPage(
    <PopoverInfo detailContent={<button>more</button>}>
      <button className="popover-anchor">trigger</button>
    </PopoverInfo>,
  );
  await page.getByText("trigger").click();
  await page.getByText("more").click();
  // Longer than the pointer has for its way.
  await delay(500);
  await expect.element(page.getByText("more")).toBeVisible();
});

test("Tab finds the buttons of the details between the trigger and what follows it, and Escape closes them", async () => {
  renderPage(
    <>
      <PopoverInfo
        detailContent={["one", "two"].map((name) => (
          <button key={name}>{name}</button>
        ))}
      >
        <button className="popover-anchor">trigger</button>
      </PopoverInfo>
      <button>next</button>
    </>,
  );
  await userEvent.tab();
  await expect.element(page.getByText("one")).toBeVisible();
  const passed = [];
  for (const key of ["{Tab}", "{Tab}", "{Tab}", "{Shift>}{Tab}{/Shift}", "{Tab}", "{Shift>}{Tab}{/Shift}"]) {
    await userEvent.keyboard(key);
    passed.push(document.activeElement?.textContent);
  }
  expect(passed).toEqual(["one", "two", "next", "trigger", "one", "trigger"]);
  await userEvent.keyboard("{Tab}{Escape}");
  await expect.element(page.getByText("one")).not.toBeInTheDocument();
  await expect.element(page.getByText("trigger")).toHaveFocus();
});

test("it stays in the window where neither side of the trigger has room", async () => {
  renderPage(
    <PopoverInfo placement="right-start" detailContent={<div style={{ width: 700 }}>details</div>}>
      <div className="popover-anchor" style={{ width: 400, marginLeft: 300 }}>
        trigger
      </div>
    </PopoverInfo>,
  );
  await page.getByText("trigger").hover();
  const rightEdge = () => page.getByText("details").element().getBoundingClientRect().right;
  await expect.poll(rightEdge).toBeLessThanOrEqual(innerWidth);
});
