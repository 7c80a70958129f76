import { expect, test } from "vitest";
import { renderPage } from "../../testing/renderPage.tsx";
import { tellMissingPictures } from "./tellMissingPictures.ts";

const shown = () => Array.from(document.querySelectorAll(".orvella-notice"), (notice) => notice.textContent);

test("each export tells of its own missing pictures, also when the one before did, and takes that back", async () => {
  renderPage(null);
  tellMissingPictures(["Sea.png"]);
  await expect.poll(shown).toEqual([expect.stringContaining("Sea.png")]);
  tellMissingPictures(["Sky.png"]);
  await expect.poll(shown).toEqual([expect.stringContaining("Sky.png")]);
  tellMissingPictures([]);
  await expect.poll(shown).toEqual([]);
});
