import { act } from "react";
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AppEventBus } from "../../store/eventBus.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { sampleNote } from "../../testing/sampleNote.ts";
import { MainLayout } from "./MainLayout.tsx";

const store = getAppStore();
const widths = () => Array.from(document.querySelectorAll(".Pane1"), (pane) => pane.clientWidth);
const pressPaneKey = (count: number) => userEvent.keyboard(`{Control>}{Alt>}${count}{/Alt}{/Control}`);

afterEach(() => {
  store.setPaneCount(3);
  store.setCanToggleFullScreenByHotKeys(true);
  store.display.setLeftPaneSize(240);
  store.display.setMiddlePaneSize(300);
  store.tabs.clear();
});

test("hotkeys, Escape and the menu toggle the panes", async () => {
  renderPage(<MainLayout />);
  await pressPaneKey(2);
  await userEvent.keyboard("{Escape}");
  await expect.poll(widths).toEqual([0, 300]);
  const note = sampleNote("alone");
  act(() => store.tabs.setOpenedTabs([{ note }], { note }));
  await userEvent.keyboard("{Escape}");
  await expect.poll(widths).toEqual([0, 0]);
  await pressPaneKey(1);
  await expect.poll(widths).toEqual([240, 300]);

  store.setCanToggleFullScreenByHotKeys(false);
  await pressPaneKey(1);
  expect(store.paneCount).toBe(3);
  AppEventBus.emit("menuItemClicked", "menu.viewEditorOnly");
  await expect.poll(widths).toEqual([0, 0]);
});

test("the search hotkey brings back the pane of its field", async () => {
  renderPage(<MainLayout />);
  await pressPaneKey(1);
  await expect.poll(widths).toEqual([0, 0]);
  await userEvent.keyboard("{Control>}{Shift>}f{/Shift}{/Control}");
  await expect.element(page.getByRole("searchbox")).toHaveFocus();
  expect(widths()).toEqual([240, 300]);
});

test("hotkeys fire in the editor but not in a field", async () => {
  renderPage(
    <>
      <MainLayout />
      <input aria-label="field" style={{ position: "relative" }} />
      <div role="textbox" aria-label="editor" contentEditable style={{ position: "relative" }} />
    </>,
  );
  await page.getByLabelText("field").click();
  await pressPaneKey(1);
  expect(store.paneCount).toBe(3);
  await page.getByLabelText("editor").click();
  await pressPaneKey(1);
  expect(store.paneCount).toBe(1);
});

test("in a narrow window the side panes give way to the note, and come back", () => {
  renderPage(
    <div id="window" style={{ position: "relative", height: 400 }}>
      <MainLayout />
    </div>,
  );
  const widthsAt = (width: number) => {
    document.getElementById("window")?.style.setProperty("width", `${width}px`);
    return widths();
  };
  expect([900, 800, 600, 1000].map(widthsAt)).toEqual([
    [240, 228],
    [168, 200],
    [120, 200],
    [240, 300],
  ]);

  const note = sampleNote("narrow");
  act(() => store.tabs.setOpenedTabs([{ note, extraData: { type: "toc" } }], { note }));
  expect([1000, 800].map(widthsAt)).toEqual([
    [228, 200],
    [120, 200],
  ]);
});

test("a drag resizes a pane within its bounds", async () => {
  renderPage(<MainLayout />);
  const resizers = page.getByRole("separator");
  const dragTo = (index: number, x: number) =>
    userEvent.dragAndDrop(resizers.nth(index), page.elementLocator(document.body), { targetPosition: { x, y: 300 } });
  await dragTo(0, 283);
  await expect.poll(widths).toEqual([280, 300]);
  await dragTo(0, 700);
  await dragTo(1, 10);
  await expect.poll(widths).toEqual([320, 200]);
});
