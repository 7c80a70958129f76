import Dialog from "@mui/material/Dialog";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { delay } from "../../../base/index.ts";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { NarrowScreenScroller } from "./NarrowScreenScroller.tsx";

const next = (target: EventTarget, type: string) =>
  new Promise((resolve) => target.addEventListener(type, resolve, { once: true }));

test.each(["within a frame", "in the next frame"])(
  "a phone that is turned back %s shows the same pane",
  async (time) => {
    await page.viewport(390, 844);
    renderPage(<NarrowScreenScroller>panes</NarrowScreenScroller>);
    const scroller = page.getByText("panes").element().parentElement as HTMLElement;
    toggleActivePane(PaneType.NODE_VIEWER);
    await next(scroller, "scroll");
    await delay(100);
    const noteLeft = scroller.scrollLeft;

    const screen = window.frameElement as HTMLElement;
    screen.style.width = "844px";
    expect(scroller.scrollLeft).toBeLessThan(noteLeft);
    if (time === "in the next frame") {
      await next(window, "resize");
      await delay(0);
    }
    screen.style.width = "390px";
    await next(window, "resize");
    await delay(100);
    expect(scroller.scrollLeft).toBe(noteLeft);
  },
);

test("a swipe ends at a pane, however far it went", async () => {
  await page.viewport(390, 844);
  renderPage(<NarrowScreenScroller>panes</NarrowScreenScroller>);
  const scroller = page.getByText("panes").element().parentElement as HTMLElement;
  toggleActivePane(PaneType.NODE_VIEWER);
  await next(scroller, "scroll");
  const noteLeft = scroller.scrollLeft;
  scroller.scrollLeft = noteLeft - 60;
  expect(scroller.scrollLeft).toBe(noteLeft);
  scroller.scrollLeft = noteLeft - 200;
  const listLeft = scroller.scrollLeft;
  toggleActivePane(PaneType.NODE_LIST);
  expect(scroller.scrollLeft).toBe(listLeft);
});

test("a list that comes late leaves the focus in the dialog that one writes in meanwhile", async () => {
  renderPage(
    <NarrowScreenScroller>
      <Dialog open>
        <input autoFocus />
      </Dialog>
    </NarrowScreenScroller>,
  );
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  toggleActivePane(PaneType.NODE_LIST);
  expect(page.getByRole("textbox").element()).toBe(document.activeElement);
});
