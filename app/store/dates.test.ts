import { expect, test } from "vitest";
import { dateToTitle, dateWithTimeToTitle, formatDate } from "./dates.ts";

const date = new Date(2024, 4, 5, 9, 7);

test("patterns", () => {
  expect([formatDate(date, "yyyy-mm-dd h:MM"), formatDate(date, "m/d")]).toEqual(["2024-05-05 09:07", "5/5"]);
});

test("titles of new notes", () => {
  expect(dateWithTimeToTitle(date, "zh-TW")).toBe("2024年5月5日 周日 09:07");
  expect(dateToTitle(date, "en")).toBe("Sun, May 5, 2024");
  expect(dateWithTimeToTitle(date, "de")).toBe("09:07 Sun, May 5, 2024");
});
