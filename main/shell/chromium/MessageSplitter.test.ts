import { expect, test } from "vitest";
import { MessageSplitter } from "./MessageSplitter.ts";

function split(messages: object[], chunkBytes: number): unknown[] {
  const received: unknown[] = [];
  const splitter = new MessageSplitter((text) => received.push(JSON.parse(text)));
  const stream = Buffer.from(messages.map((message) => `${JSON.stringify(message)}\0`).join(""));
  for (let start = 0; start < stream.length; start += chunkBytes)
    splitter.write(stream.subarray(start, start + chunkBytes));
  return received;
}

const paused = (body: object) => ({
  method: "Fetch.requestPaused",
  params: { request: { url: "中", ...body, initialPriority: "High" }, responseStatusCode: 200 },
});

test.each([1, 7, 1000])("messages arrive whole from chunks of %i bytes", (chunkBytes) => {
  const messages = [{ id: 1, result: "中文" }, paused({ postData: "small" }), {}];
  expect(split(messages, chunkBytes)).toEqual(messages);
});

test.each([5, 12])("only a request loses a body of %i MB", (megabytes) => {
  const large = ',"initialPriority":'.padEnd(megabytes << 20, "x");
  const [request, answer] = split([paused({ postData: large, hasPostData: true }), { result: large }], 65_536);
  expect(request).toEqual(paused({}));
  expect((answer as { result: string }).result.length).toBe(large.length);
});
