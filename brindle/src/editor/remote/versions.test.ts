import { expect, test } from "vitest";
import type { VersionUser } from "../../ot/service/records.ts";
import { groupVersions } from "./versions.ts";

const user = (userId: string) => ({ userId, displayName: userId });

test("minor versions go under the version before them, which takes their authors and leads their list", () => {
  const grouped = groupVersions([
    { version: 30, type: "major", authors: [user("ann")] },
    { version: 29, type: "minor", authors: [user("bob"), user("ann")] },
    { version: 28, type: "minor", authors: ["a bare text" as unknown as VersionUser] },
    { version: 20, type: "major" },
  ]);
  expect(grouped).toMatchObject([
    {
      version: 30,
      authors: [user("ann"), user("bob")],
      minorVersions: [{ version: 30, type: "minor" }, { version: 29 }, { version: 28, authors: [] }],
    },
    { version: 20, authors: [] },
  ]);
});
