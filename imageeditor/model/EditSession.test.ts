import { describe, expect, test } from "vitest";
import { EditSession } from "./EditSession.ts";
import { boundsOf, mapPoint } from "./geometry.ts";
import { getHandles, startGesture } from "./gestures.ts";
import { crop, flip, type Picture, resetFlip, resize, sizeOf, toResult } from "./Picture.ts";

const STYLE = { cornerSize: 20, rotatingPointOffset: 70 };

/** In the area of 1000 by 800 that a session starts with. A letter is as wide as its font is high. */
function open(width = 400, height = 200): EditSession {
  return new EditSession({ width, height }, ({ text, fontSize }) => ({
    width: (text.length || 1) * fontSize,
    height: fontSize,
  }));
}

function drag(session: EditSession, [x, y]: [number, number], ...path: [number, number][]): void {
  const gesture = startGesture(session, { x, y }, STYLE);
  for (const [toX, toY] of path) gesture?.move({ x: toX, y: toY }, false);
  gesture?.end();
}

/** Left, top, width and height of each object in the result. */
function boxes(session: EditSession): number[][] {
  return session.picture.objects.map((object) =>
    Object.values(boundsOf(getHandles(session, object, STYLE).corners)).map((value) => Math.round(value) + 0),
  );
}

const turn = (picture: Picture, angle: number) => ({ ...picture, angle });
const middle = { x: 5, y: 10, width: 100, height: 50 };

test.each<[string, (picture: Picture) => Picture, size: number[], point: number[]]>([
  ["a quarter turn", (picture) => turn(picture, 90), [200, 400], [180, 10]],
  ["a flip of the turned picture", (picture) => flip(turn(picture, 90), "x"), [200, 400], [20, 10]],
  ["a flip that is reset", (picture) => resetFlip(flip(turn(picture, 90), "y")), [200, 400], [180, 10]],
  ["a crop, then a turn", (picture) => turn(crop(picture, middle), 180), [100, 50], [95, 40]],
  ["a turn, then a resize", (picture) => resize(turn(picture, 90), { width: 100, height: 800 }), [100, 800], [90, 20]],
])("%s takes the original's point (10, 20) along", (_name, edit, size, point) => {
  const picture = edit(open().picture);
  expect(Object.values(sizeOf(picture))).toEqual(size);
  expect(Object.values(mapPoint(toResult(picture), { x: 10, y: 20 }))).toEqual(point);
});

test("a shape is moved, stretched and turned on a turned picture, each in one step", () => {
  const session = open();
  session.commit(turn(session.picture, 90), "Rotate");
  session.openMenu("shape");
  drag(session, [20, 100], [50, 120], [120, 160]);
  drag(session, [70, 130], [75, 140], [80, 150]);
  drag(session, [130, 180], [150, 200]);
  drag(session, [90, 50], [190, 160]);
  const seen = [5, 4, 3, 2, 1].map((index) => (session.goTo(index), boxes(session)[0]));
  expect(seen).toEqual([[50, 100, 80, 120], [30, 120, 120, 80], [30, 120, 100, 60], [20, 100, 100, 60], undefined]);

  session.redo();
  session.commit(turn(session.picture, 0), "Rotate");
  expect(boxes(session)).toEqual([[100, 80, 60, 100]]);
  expect(session.history.canRedo).toBe(false);
});

test("a stroke is taken by its line only, and never by the brush", () => {
  const session = open();
  session.openMenu("draw");
  drag(session, [10, 10], [10, 110], [110, 110]);
  drag(session, [10, 50], [40, 50]);
  expect(boxes(session)).toHaveLength(2);
  session.openMenu(null);
  drag(session, [90, 20]);
  expect(session.selected).toBeUndefined();
  drag(session, [60, 111]);
  session.setStyle("draw", { strokeWidth: 9 }, false);
  session.setStyle("draw", { strokeWidth: 12 });
  expect(session.picture.objects).toMatchObject([{ strokeWidth: 12 }, { strokeWidth: 3 }]);
  session.deleteSelected();
  expect(session.history.steps.map(({ title }) => title)).toEqual(["Load", "Draw", "Draw", "Draw", "Delete"]);
});

test("a text grows from its start, and an empty one leaves nothing", () => {
  const session = open();
  session.openMenu("text");
  drag(session, [50, 50]);
  drag(session, [300, 150]);
  expect(session.history.canUndo).toBe(false);
  drag(session, [50, 50]);
  session.type("abc");
  session.openMenu(null);
  expect(boxes(session)).toEqual([[50, 42, 48, 16]]);
  expect(session.history.index).toBe(1);
});

test("the crop box keeps its ratio and stays on the picture", () => {
  const session = open();
  session.openMenu("crop");
  session.setCropRatio(1);
  drag(session, [300, 200], [200, 50]);
  drag(session, [150, 50], [900, 900]);
  expect(session.cropBox).toEqual({ x: 300, y: 100, width: 100, height: 100 });
  drag(session, [300, 100], [-50, 90]);
  session.applyCrop();
  expect(session.size).toEqual({ width: 200, height: 200 });
});

test("a reset leaves nothing to save, and can be undone", () => {
  const session = open();
  session.commit(flip(session.picture, "x"), "Flip");
  session.reset();
  expect(session.history.isChanged).toBe(false);
  session.undo();
  expect(session.history.isChanged).toBe(true);
});

describe("zoom", () => {
  test.each([
    { name: "shows a small picture at its own size", width: 500, steps: 0, scale: 1 },
    { name: "fits a large one", width: 4000, steps: 0, scale: 0.25 },
    { name: "fills the area first", width: 500, steps: 10, scale: 2 },
    { name: "then magnifies that", width: 500, steps: 11, scale: 2.2 },
    { name: "stops where the area is filled", width: 800, steps: 3, scale: 1.25 },
    { name: "ends at half", width: 4000, steps: -9, scale: 0.125 },
  ])("$name, and changes no pixel", ({ width, steps, scale }) => {
    const session = open(width, 400);
    for (let step = 0; step < Math.abs(steps); step++) session.viewport.zoom(steps > 0 ? 1 : -1);
    expect(session.viewport.scale).toBeCloseTo(scale);
    expect(session.size).toEqual({ width, height: 400 });
  });

  test("lets the hand move the picture up to its edge", () => {
    const session = open(1000, 400);
    for (let step = 0; step < 10; step++) session.viewport.zoom(1);
    session.toggleHand();
    drag(session, [500, 200], [5000, 900]);
    expect(session.viewport.matrix).toEqual([2, 0, 0, 2, 0, 0]);
  });
});
