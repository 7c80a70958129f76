import { expect, test } from "vitest";
import { filterPlaces } from "./filterPlaces.ts";

interface Place {
  name: string;
  children?: Place[];
}

const work: Place = { name: "Work", children: [{ name: "Homework" }, { name: "Plans" }] };
const places: Place[] = [{ name: "Home", children: [{ name: "Woodwork" }] }, work];

test("matches stand at the top with all below them, and none twice", () => {
  expect(filterPlaces(places, " wORK ")).toEqual([{ name: "Woodwork" }, work]);
  expect(filterPlaces(places, " ")).toEqual(places);
  expect(filterPlaces([...places, { name: "İş (2)" }], "iş (")).toEqual([{ name: "İş (2)" }]);
  expect(filterPlaces([{ name: "Coŀlegi" }], "coŀ")).toHaveLength(1);
});
