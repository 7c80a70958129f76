import type { PrintOptions } from "../Shell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";

const PAPER_INCHES: Record<PrintOptions["pageSize"], [width: number, height: number]> = {
  A3: [11.69, 16.54],
  A4: [8.27, 11.69],
  A5: [5.83, 8.27],
  Legal: [8.5, 14],
  Letter: [8.5, 11],
  Tabloid: [11, 17],
};

/** Read as a stream: one message of the pipe holds at most 256 MB. */
export async function printToPdf(page: DevToolsSession, options: PrintOptions): Promise<Uint8Array> {
  const { pageSize, marginInches: margin, ...flags } = options;
  const [paperWidth, paperHeight] = PAPER_INCHES[pageSize];
  const margins = { marginTop: margin, marginBottom: margin, marginLeft: margin, marginRight: margin };
  const params = { ...flags, ...margins, paperWidth, paperHeight, transferMode: "ReturnAsStream" };
  const { stream: handle } = await page.call<{ stream: string }>("Page.printToPDF", params);
  const parts: Buffer[] = [];
  for (let isRead = false; !isRead;) {
    const part = await page.call<{ data: string; eof: boolean; base64Encoded?: boolean }>("IO.read", { handle });
    parts.push(Buffer.from(part.data, part.base64Encoded ? "base64" : "utf8"));
    isRead = part.eof;
  }
  page.post("IO.close", { handle });
  return Buffer.concat(parts);
}
