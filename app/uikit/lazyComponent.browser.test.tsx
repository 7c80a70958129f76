import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { renderPage } from "../testing/renderPage.tsx";
import { lazyComponent } from "./lazyComponent.ts";

test("a part that can't be loaded leaves the page as it is, and comes when it can be", async () => {
  const load = vi.fn(async () => ({ name }: { name: string }) => <p>Hello {name}</p>);
  load.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  const Quiet = lazyComponent(load);
  renderPage(
    <main>
      Notes
      <Quiet name="Ann" />
    </main>,
  );
  await expect.element(page.getByText("Network error")).toBeVisible();
  await expect.element(page.getByRole("main")).toHaveTextContent("NotesHello Ann");
});
