import { expect, test } from "vitest";
import { decodeText } from "./decodeText.ts";

const bytesOf = (binary: string) => Uint8Array.from(binary, (char) => char.charCodeAt(0));

test.each([
  ["an empty file", "", ""],
  ["UTF-8 with its mark", "\xef\xbb\xbf\xe4\xb8\xad", "中"],
  ["UTF-16", "\xff\xfe\x2d\x4ea\0", "中a"],
  [
    "simplified Chinese",
    atob("1eLKx9K7uPbW0M7EtcTOxLG+zsS8/qOsztLDx9Ta1eLA77zHwry74dLptcTE2sjdoaM="),
    "这是一个中文的文本文件，我们在这里记录会议的内容。",
  ],
  [
    "a few words of it after much else",
    "x".repeat(70_000) + atob("u+HS6bzHwrzV4srH0ru49tbQzsS1xM7Esb7OxLz+"),
    "x".repeat(70_000) + "会议记录这是一个中文的文本文件",
  ],
  ["a few words of it", atob("u+HS6bzHwrw="), "会议记录"],
  [
    "traditional Chinese",
    atob("s2+sT6RArdOkpKTlqrqk5aZywMmu16FBp9qtzKZis2+4zLBPv/23fMSzqrqkuq5loUM="),
    "這是一個中文的文字檔案，我們在這裡記錄會議的內容。",
  ],
  ["a western text", "Das Caf\xe9 ist f\xfcr alle da, die m\xfcde sind.", "Das Café ist für alle da, die müde sind."],
  ["a page that names its set", '<meta charset="koi8-r">\xc4\xc1', '<meta charset="koi8-r">да'],
  ["UTF-8 that is cut off", "\xe4\xb8\xad\xe6\x96\x87\xe4\xb8", "中文\ufffd"],
  ["UTF-8 with a stray byte", "Caf\xc3\xa9 \xff!", "Café \ufffd!"],
  ["no text", "\x89PNG\0\0\x01", undefined],
])("%s", (_name, binary, text) => {
  expect(decodeText(bytesOf(binary), "cn")).toBe(text);
});
