import { expect, inject, test } from "vitest";
import { newDevice } from "../testing/notes.ts";
import { KbMemberEntity } from "./KbMemberEntity.ts";
import { KbMemberRepository } from "./KbMemberRepository.ts";

test("members come by name, whatever their guids", async () => {
  const { container, kbGuid } = await newDevice(inject("serverUrl"));
  const members = container.get(KbMemberRepository);
  const names = { c: "Ada", a: "émile", d: "Fay", b: "zoe" };
  const list = Object.entries(names).map(([userGuid, alias]) =>
    KbMemberEntity.fromPlain({ kbGuid, userGuid, alias, userId: `${userGuid}@example.com`, pinyin: "" }),
  );
  await members.reset(kbGuid, list);
  expect((await members.query(kbGuid)).map(({ alias }) => alias)).toEqual(["Ada", "émile", "Fay", "zoe"]);
});
