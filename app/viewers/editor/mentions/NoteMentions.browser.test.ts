import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Editor } from "../../../../brindle/index.ts";
import type { BoxData, CommentData, DocData } from "../../../../commons/index.ts";
import { Code, MessageType, OrvSdkError } from "../../../../sdk/index.ts";
import type { AppStore } from "../../../store/AppStore.ts";
import { NoteMentions } from "./NoteMentions.ts";
import { sendMentions } from "./unsentMentions.ts";

const mentionOf = (mentionId: string): BoxData => ({ box: true, id: `box-${mentionId}`, type: "mention", mentionId });

function docWith(...mentionIds: string[]): DocData {
  const text = mentionIds.map((mentionId) => ({ insert: " ", attributes: mentionOf(mentionId) }));
  return { blocks: [{ id: "line", type: "text", text }], comments: {} };
}

let isOnline: boolean;
let stored: DocData;
let heard: [type: number, members: string[]][];
let store: AppStore;
let mentions: NoteMentions;

function mention(mentionId: string, isInComment = false): void {
  const editor = { isInComment: () => isInComment } as unknown as Editor;
  mentions.callbacks.onMentionCreated?.(editor, mentionOf(mentionId), document.createElement("span"));
}

beforeEach(() => {
  [isOnline, stored, heard] = [true, docWith(), []];
  const docApi = {
    async sendMessage(_docGuid: string, type: number, members: string[]) {
      if (!isOnline) throw OrvSdkError.error(Code.Network, "no network");
      heard.push([type, members]);
    },
  };
  const members = [
    { alias: "Bob Stone", userId: "bob@example.com", userGuid: "bob", pinyin: "" },
    { alias: "林晓", userId: "lin@example.com", userGuid: "lin", pinyin: "linxiao" },
  ];
  const user = {
    account: { userGuid: "ann", userId: "ann@example.com" },
    userApi: { getUserAvatar: () => "" },
    getKbService: () => ({ docApi, kbMemberApi: { getKbMembers: async () => members } }),
  };
  store = { user, requireUser: () => user, kbs: { getKb: () => ({}) } } as unknown as AppStore;
  mentions = new NoteMentions(store, { kbGuid: "team", docGuid: "plan" });
  vi.stubGlobal("Brindle", { getOfflineDocData: async () => stored });
});

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
});

test("who is mentioned hears of it when the note is left, and only once", async () => {
  stored = docWith("bob");
  mention("bob");
  await sendMentions(store);
  expect(heard).toEqual([]);
  await mentions.sendPending();
  await sendMentions(store);
  expect(heard).toEqual([[MessageType.AT, ["bob"]]]);
});

test("without a network a message waits for a later sync, unless the mention is deleted or called off", async () => {
  stored = docWith("bob", "cy", "dee");
  for (const name of ["bob", "cy", "dee"]) mention(name);
  const [, , dee] = mentions.notices.entries;
  if (dee) mentions.cancel(dee);
  isOnline = false;
  await mentions.sendPending();
  stored = docWith("bob", "dee");
  isOnline = true;
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 5000 });
  await sendMentions(store).finally(() => vi.useRealTimers());
  expect(heard).toEqual([[MessageType.AT, ["bob"]]]);
});

test("a mention in a comment is told of when that is saved, but to its own writer never", async () => {
  const comment = (...names: string[]) => ({ ...docWith(...names), id: "why" }) as CommentData;
  const save = async (saved: CommentData, before?: CommentData) => {
    stored = { ...docWith(), comments: { why: saved } };
    const editor = { getCommentData: () => saved } as unknown as Editor;
    if (before) mentions.callbacks.onSendComment?.(editor, before, saved.blocks);
    else mentions.callbacks.onReplyComment?.(editor, saved, saved.blocks);
    await navigator.locks.request("orv-unsent-mentions", () => {});
    return heard.splice(0);
  };
  mention("bob", true);
  await mentions.sendPending();
  expect(heard).toEqual([]);
  expect(await save(comment("ann", "bob"))).toEqual([[MessageType.AT_IN_COMMENT, ["bob"]]]);
  expect(await save(comment("bob", "cy"), comment("ann", "bob"))).toEqual([[MessageType.AT_IN_COMMENT, ["cy"]]]);
});

test.each([
  { typed: "cy@example.com", chosen: [] },
  { typed: "@example.com", chosen: ["bob@example.com", "lin@example.com"] },
  { typed: "ask@sto", chosen: ["bob@example.com"] },
  { typed: "hi@linx", chosen: ["lin@example.com"] },
])("Enter behind $typed chooses among $chosen", async ({ typed, chosen }) => {
  const [before = "", query = ""] = typed.split("@");
  const options = { mayBeText: before !== "" };
  const editor = { autoSuggest: { options: () => options } } as unknown as Editor;
  const items = (await mentions.callbacks.onGetMentionItems?.(editor, query)) ?? [];
  expect(items.filter(({ aside }) => !aside).map(({ id }) => id)).toEqual(chosen);
});
