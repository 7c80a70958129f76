import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { TabButton } from "./TabButton.tsx";
import { TabStrip } from "./TabStrip.tsx";

const actions = {
  onChange: () => {},
  onClose: () => {},
  onPin: () => {},
  onCloseOther: () => {},
  onCloseLeft: () => {},
  onCloseRight: () => {},
};

test("the row scrolls to its active tab, and a phone's panes stay where they are", async () => {
  renderPage(
    <div role="region" style={{ width: 300, overflow: "auto" }}>
      <div style={{ width: 200, marginLeft: 290 }}>
        <TabStrip>
          {["one", "two", "three", "four"].map((name) => (
            <TabButton key={name} {...actions} active={name === "four"} pinned={false}>
              {name}
            </TabButton>
          ))}
        </TabStrip>
      </div>
    </div>,
  );
  await expect.poll(() => page.getByRole("tablist").element().scrollLeft).toBeGreaterThan(0);
  expect(page.getByRole("region").element().scrollLeft).toBe(0);
});
