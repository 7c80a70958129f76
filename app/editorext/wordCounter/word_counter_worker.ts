// Answers each request on the port that comes with it.
import { countWords } from "./countWords.ts";

addEventListener("message", ({ data, ports }: MessageEvent<{ type?: string; text?: string }>) => {
  ports[0]?.postMessage(data.type === "countWord" ? JSON.stringify(countWords(data.text)) : "");
});
