import { expect, test } from "vitest";
import { OrvSdkError, ServerCode, ServerExtern } from "../../../sdk/index.ts";
import { describeFailure } from "./describeFailure.ts";

const { Code, Extern } = OrvSdkError;

test.each([
  ["a refusal of this device", OrvSdkError.forbid("can not edit"), "No operation permission"],
  ["the server's", OrvSdkError.error(ServerCode.Permission, "You have no right", "", true), "No operation permission"],
  ["a code that means more with its kind", OrvSdkError.forbid("syncing", Extern.Sync), /^Please wait/],
  [
    "an invitation of strangers",
    OrvSdkError.error(ServerCode.NotExistError, "zoe@example.com", ServerExtern.NoAccount, true),
    "There is no account yet for zoe@example.com",
  ],
  [
    "a text that waits until its note is unlocked",
    OrvSdkError.error(Code.Conflict, "the note is locked", Extern.Encrypt),
    /^Another device has written in it/,
  ],
  ["a failure nobody has words for", new Error("The disk is full"), "The disk is full"],
  ["a kind nobody has words for", OrvSdkError.forbid("cert already exists", Extern.Encrypt), "cert already exists"],
])("%s is told in the person's language", (_name, failure, reason) => {
  expect(describeFailure(failure)).toMatch(reason);
});

test("the reason stands within what failed, unless a text says all", () => {
  const describe = (code: number) =>
    describeFailure(OrvSdkError.error(code, "raw"), "error.updateEmail", { 31000: "error.userExists" });
  expect([Code.Network, ServerCode.Password, 31000].map(describe)).toEqual([
    "Failed to change the Email: Network error",
    "Invalid password",
    "This email is already taken, please change it.",
  ]);
});
