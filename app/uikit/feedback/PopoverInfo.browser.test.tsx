import { useState } from "react";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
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
