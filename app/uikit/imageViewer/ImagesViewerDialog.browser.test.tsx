import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { type ImagesViewerOptions, useImagesViewer } from "./useImagesViewer.ts";

async function picture(width: number, height: number): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d");
  return URL.createObjectURL(await canvas.convertToBlob());
}

function Opener({ options }: { options: ImagesViewerOptions }) {
  const viewer = useImagesViewer();
  return <button onClick={() => viewer.show(options)}>open</button>;
}

test("fits, zooms and steps through pictures, and opens at the asked one again", async () => {
  const small = await picture(100, 100);
  const images = [{ src: small, fileName: "Sea.png" }, { src: await picture(3920, 1000) }];
  // In a browser a file is saved by a click on a link to it.
  const save = vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue();
  renderPage(<Opener options={{ images, index: 1 }} />);
  const button = (name: string) => page.getByRole("button", { name });
  const scale = page.getByRole("status");

  await button("open").click();
  // The window's 1200 pixels less the two columns of 110.
  await expect.element(scale).toHaveTextContent("25%");
  await expect.element(page.getByText(/^[\d.]+kb$/)).toBeVisible();
  await expect.element(button("Next picture")).toBeDisabled();
  await button("Zoom in").click();
  await expect.element(scale).toHaveTextContent("27%");
  await userEvent.wheel(page.getByRole("dialog").getByRole("img"), { delta: { y: -100 } });
  await expect.element(scale).toHaveTextContent("25%");

  await userEvent.keyboard("{ArrowLeft}{ArrowLeft}");
  await expect.element(scale).toHaveTextContent("100%");
  await button("Download").click();
  const savedName = () => (save.mock.contexts[0] as HTMLAnchorElement | undefined)?.download;
  await expect.poll(savedName).toBe("Sea.png");

  await button("Close").click();
  await button("open").click();
  await expect.element(scale).toHaveTextContent("25%");

  // A phone has no room for the columns.
  await button("Close").click();
  await page.viewport(400, 800);
  await button("open").click();
  await expect.element(scale).toHaveTextContent("10%");
});
