/** A phone's screen can still be read when it is made small enough for a page. What is slimmer can't. */
export const MAX_SLIMNESS = 2.5;
/** So much of a page may stay empty for the sake of a cut between two lines. */
const SEARCHED_PART = 0.2;
const SAMPLED_COLUMNS = 400;
const QUALITY = 0.92;

/** A cut keeps away from what is this near. */
const ROOM_ROWS = 8;

/** How much changes along each row: nothing between lines of text, much within them. */
function measureRows(picture: ImageBitmap, first: number, count: number): number[] {
  const context = new OffscreenCanvas(SAMPLED_COLUMNS, count).getContext("2d", { willReadFrequently: true });
  if (!context) return [];
  context.drawImage(picture, 0, first, picture.width, count, 0, 0, SAMPLED_COLUMNS, count);
  const { data } = context.getImageData(0, 0, SAMPLED_COLUMNS, count);
  const greyAt = (pixel: number) => (data[4 * pixel] ?? 0) + (data[4 * pixel + 1] ?? 0) + (data[4 * pixel + 2] ?? 0);
  return Array.from({ length: count }, (_each, row) => {
    let change = 0;
    for (let pixel = row * SAMPLED_COLUMNS + 1; pixel < (row + 1) * SAMPLED_COLUMNS; pixel++)
      change += Math.abs(greyAt(pixel) - greyAt(pixel - 1));
    return change;
  });
}

/** The row in whose neighbourhood there is least; the last of several. */
function findCalmestRow(changes: number[]): number {
  const around = changes.map((_change, row) =>
    changes.slice(Math.max(row - ROOM_ROWS, 0), row + ROOM_ROWS + 1).reduce((sum, change) => sum + change, 0),
  );
  return around.lastIndexOf(Math.min(...around));
}

interface PicturePiece {
  file: Blob;
  /** Of the whole picture's height. */
  part: number;
}

/**
 * Cuts a picture that is far too tall for a page, such as the screenshot of a whole conversation, between its lines.
 *
 * @param pagePart How much of its height a page holds.
 * @returns The pieces from the top. None of a picture that can still be read when it is made small enough for a page.
 */
export async function cutIntoPages(file: Blob, pagePart: number): Promise<PicturePiece[]> {
  const picture = await createImageBitmap(file);
  const { width, height } = picture;
  const pieces: PicturePiece[] = [];
  const pageRows = Math.floor(height * pagePart);
  for (let top = 0; top < height && height > MAX_SLIMNESS * width;) {
    let rows = Math.min(pageRows, height - top);
    if (top + rows < height) {
      const searched = Math.floor(rows * SEARCHED_PART);
      rows += findCalmestRow(measureRows(picture, top + rows - searched, searched)) - searched;
    }
    const canvas = new OffscreenCanvas(width, rows);
    canvas.getContext("2d")?.drawImage(picture, 0, -top);
    pieces.push({ file: await canvas.convertToBlob({ type: file.type, quality: QUALITY }), part: rows / height });
    top += rows;
  }
  picture.close();
  return pieces;
}
