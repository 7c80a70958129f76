import { range } from "es-toolkit";
import { expect, test } from "vitest";
import { checkGroupCert } from "./groupCertRules.ts";
import { pageOf, searchRows, toGroupRows, toTeamRows } from "./memberRows.ts";

test("a group's members stand by role, then by the name that they have in the team", () => {
  const team = toTeamRows([{ userGuid: "1", userId: "z@x.org", alias: "Abe", userGroup: "1000" }]);
  const rows = toGroupRows(
    [
      { userGuid: "2", userId: "b@x.org", userName: "Bea (a.k.a. B)", userRole: 50 },
      { userGuid: "1", userId: "z@x.org", userName: "Zed", userRole: 50 },
      { userGuid: "3", userId: "c@x.org", userName: "Cy", userRole: 0 },
    ],
    team,
  );
  expect(rows.map(({ alias }) => alias)).toEqual(["Cy", "Abe", "Bea (a.k.a. B)"]);
  expect(["(A.K", "Z@"].map((query) => searchRows(rows, query).map((row) => row.userGuid))).toEqual([["2"], ["1"]]);
});

test("removing the only row of the last page shows the page before it", () => {
  expect(pageOf(range(21), 3)).toEqual({ page: 3, pageCount: 3, rows: [20] });
  expect(pageOf(range(20), 3)).toEqual({ page: 2, pageCount: 2, rows: range(10, 20) });
});

test.each([
  ["", "12345", "12345", true, "password"],
  ["", " 12345 ", " 12345 ", true, "password"],
  ["", " 123456 ", "123456", true, "confirmPassword"],
  ["  ", "123456", "123456", false, "oldPassword"],
  ["", " 123456 ", " 123456 ", true, undefined],
])("a team's password: old %j, new %j, again %j", (oldPassword, password, confirmPassword, isInit, field) => {
  expect(checkGroupCert({ oldPassword, password, confirmPassword, hint: "" }, isInit)?.field).toBe(field);
});
