import { expect, test } from "vitest";
import { OrvSdkError, type UserServices } from "../../../sdk/index.ts";
import { OfflineDocs } from "./OfflineDocs.ts";

test("a note whose whole group is lost counts as refused, so that its unsent text is not tried again for long", async () => {
  const user = { account: { userGuid: "ann" }, kbApi: { getKb: async () => undefined } } as unknown as UserServices;
  const failure = await new OfflineDocs(user).authenticate({ kbGuid: "lost", docGuid: "note" }).catch((err) => err);
  expect(OrvSdkError.isRefusal(failure)).toBe(true);
});
