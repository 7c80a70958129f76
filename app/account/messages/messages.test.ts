import { expect, test } from "vitest";
import type { MessageEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { MessagesSlice } from "../../store/slices/MessagesSlice.ts";
import { formatText } from "../../texts/intl.ts";
import { messageLink } from "./messageLink.ts";
import { getMessageLabel, getMessageSender, getMessageTitle } from "./messageTexts.ts";

const account = { serverUrl: "https://as.example", endpoint: { www: "https://www.example" } };
const linkTo = (link: string) => messageLink(link, account, () => Promise.resolve("T"));

test.each([
  ["/note?tokenId={tokenId}", "https://as.example/note?tokenId=T"],
  ["https://as.example/?a={token}", "https://as.example/?a=&tokenId=T"],
  ["https://www.example/{tokenId}?t={tokenId}", "https://www.example/T?t=T"],
  ["https://www.example/news", "https://www.example/news?tokenId=T"],
  ["https://as.example.evil.test/?t={tokenId}", "https://as.example.evil.test/?t="],
  ["https://as.example@evil.test/", "https://as.example@evil.test/"],
])("the link %s opens %s", async (link, address) => {
  expect(await linkTo(link)).toBe(address);
});

test("a link that is no web address does not open", async () => {
  await expect(linkTo("data:text/html,hello")).rejects.toThrow("not a web address");
});

test.each([
  [{ type: 0, senderAlias: "Ann" }, ["Ann", "mentioned you", "Plan"]],
  [{ type: 100, title: "" }, ["Orvella Team", "", "Body"]],
  [{ type: 77, senderId: "13800000000" }, ["", "Body", "Plan"]],
  [{ type: 40 }, ["ann", "Verify message", 'Apply for joining group "Sales"']],
  [{ type: 40, noteData: { permission: "w" } }, ["ann", "Verify message", 'Apply for joining note "Plan"']],
  [{ type: 50, kbGuid: "left" }, ["ann", "Verify message", 'Agreed for joining "Plan"']],
])("sender, label and title of %j", (fields, texts) => {
  const message = { title: "Plan", body: "Body", kbGuid: "kb", senderId: "ann@example.com", noteData: {}, ...fields };
  const kbs = { getKbName: (_text: unknown, kbGuid: string) => (kbGuid === "kb" ? "Sales" : undefined) };
  expect([
    getMessageSender(message, formatText),
    getMessageLabel(message, formatText),
    getMessageTitle(message, formatText, kbs),
  ]).toEqual(texts);
});

test("a reminder that opens a link stays one", () => {
  const slice = new MessagesSlice({} as AppStore);
  const note = JSON.stringify({ code: 2100, link: "/note" });
  slice.setMessages([90, 0].map((type) => ({ type, note, created: type }) as MessageEntity));
  expect(slice.messages.map(({ type }) => type)).toEqual([90, 0]);
});
