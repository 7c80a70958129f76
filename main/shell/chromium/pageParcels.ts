// The page's side of `ParcelPost`.
import { type Parcel, PARCEL_HOST } from "./pageProtocol.ts";

const NORMAL_CLOSURE = 1000;

export function sendParcel(secret: string, { text, bytes }: Parcel): Promise<void> {
  return new Promise((resolve, reject) => {
    const socket = new WebSocket(`ws://${PARCEL_HOST}/${secret}`);
    socket.addEventListener("open", () => {
      for (const frame of bytes) socket.send(frame as Uint8Array<ArrayBuffer>);
      socket.send(text);
    });
    socket.addEventListener("close", ({ code }) =>
      code === NORMAL_CLOSURE ? resolve() : reject(new Error("the bytes did not reach the main process")),
    );
  });
}

export function collectParcel(secret: string, ticket: string): Promise<Parcel> {
  return new Promise((resolve, reject) => {
    const socket = new WebSocket(`ws://${PARCEL_HOST}/${secret}/${ticket}`);
    socket.binaryType = "arraybuffer";
    const bytes: Uint8Array[] = [];
    socket.addEventListener("message", ({ data }: MessageEvent<ArrayBuffer | string>) => {
      if (typeof data === "string") resolve({ text: data, bytes });
      else bytes.push(new Uint8Array(data));
    });
    socket.addEventListener("close", () => reject(new Error("the bytes did not arrive from the main process")));
  });
}
