import Dialog from "@mui/material/Dialog";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { useConfirmDialog } from "../dialogs/useConfirmDialog.ts";
import { Tips } from "../feedback/Tips.tsx";
import { closeSnackbar, showSnackbar } from "./bus.ts";
import { toast } from "./toast.ts";

const shown = () => Array.from(document.querySelectorAll(".orvella-notice"), (notice) => notice.textContent).sort();

test("a duplicate shows once, and a fourth notice pushes out the oldest that doesn't persist", async () => {
  renderPage(null);
  const key = await showSnackbar("progress", { persist: true });
  for (const text of ["a", "a", "b"]) await showSnackbar(text, { autoHideDuration: null });
  await expect.poll(shown).toEqual(["a", "b", "progress"]);
  await showSnackbar("c", { autoHideDuration: null });
  await expect.poll(shown).toEqual(["b", "c", "progress"]);
  closeSnackbar(key);
  await expect.poll(shown).toEqual(["b", "c"]);
});

test("an error toast is a white pill, not the queue's red bar", async () => {
  renderPage(null);
  await toast.error("failed");
  await expect.poll(shown).toEqual(["failed"]);
  const pill = document.querySelector(".toast");
  expect(pill && getComputedStyle(pill).backgroundColor).toBe("rgb(255, 255, 255)");
  expect(pill?.clientWidth).toBe(320);
});

test("the latest notice chooses the icon of every error on screen", async () => {
  renderPage(null);
  const areCrosses = () =>
    Array.from(document.querySelectorAll(".errorIcon"), (icon) => icon.matches(".lucide-circle-x"));
  await Tips.error("first");
  await expect.poll(areCrosses).toEqual([false]);
  await toast.error("second");
  await expect.poll(areCrosses).toEqual([true, true]);
  await Tips.info("third");
  await expect.poll(areCrosses).toEqual([false, false]);
});

test("a notice that waits for its answer covers no menu", async () => {
  renderPage(<Dialog open fullScreen />);
  await showSnackbar("Kept", { persist: true, className: "oneRow" });
  const elementAtNotice = () => {
    const place = document.querySelector(".oneRow")?.getBoundingClientRect();
    return place ? document.elementFromPoint(place.left + 5, place.top + 5) : null;
  };
  // It slides in.
  await expect.poll(elementAtNotice).not.toBeNull();
  expect(elementAtNotice()?.closest(".MuiDialog-root")).not.toBeNull();
});

function DialogButton() {
  const dialog = useConfirmDialog();
  return <button onClick={() => dialog.show({ titleId: "noteList.deleteConfirmTitle" })}>Open</button>;
}

test("a screen reader hears what comes while a dialog is open, also beside a notice from before", async () => {
  renderPage(<DialogButton />);
  await showSnackbar("before", { autoHideDuration: null });
  await expect.poll(shown).toEqual(["before"]);
  await page.getByText("Open").click();
  await showSnackbar("failed", { autoHideDuration: null, className: "late" });
  await expect.poll(shown).toEqual(["before", "failed"]);
  expect(document.querySelector("#root")?.ariaHidden).toBe("true");
  expect(document.querySelector(".late")?.closest("[aria-hidden=true]")).toBeNull();
});
