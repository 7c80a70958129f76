import { expect, test, vi } from "vitest";
import { embedBlock, openMediaEditor } from "../../../../testing/media.ts";
import { clickOn, findShown } from "../../../../testing/pointer.ts";

test("a film that the browser can't play can be saved, once its file is there", async () => {
  const onSaveOffice = vi.fn();
  const onBuildResourceUrl = (_editor: unknown, name: string) => (name === "late.avi" ? "blob:late" : "data:,film");
  const film = { src: "harvest.avi", fileName: "Harvest.avi" };
  const blocks = [embedBlock("video", { ...film, src: "late.avi" }), embedBlock("video", film), "‸"];
  const note = await openMediaEditor(blocks, { callbacks: { onSaveOffice, onBuildResourceUrl } });
  await clickOn(await findShown(".embed-office-card button"));
  expect(onSaveOffice).toHaveBeenCalledExactlyOnceWith(
    note.editor,
    note.block(1),
    expect.objectContaining(film),
    expect.anything(),
  );
});
