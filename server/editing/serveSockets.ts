import type { Socket } from "node:net";
import { WebSocketServer, type WebSocket } from "ws";
import { MAX_FRAME_BYTES } from "../../commons/index.ts";
import type { Router } from "../http/Router.ts";
import type { Log } from "../Log.ts";
import { noteOf } from "./Admission.ts";
import type { NoteKey } from "./DocStorage.ts";
import type { EditingService } from "./EditingService.ts";
import { NOTE_PATH } from "./EditorRoutes.ts";

/** A socket has this long for its handshake and for each answer to a ping; a lost right is noticed as soon. */
const WATCH_MS = 30_000;
/** The answer to a ping comes behind all that was sent before it, such as a long note over a slow line. */
const SLOWEST_BYTES_PER_MS = 10;
/** Our editors wait no longer for a sign of life either. */
const LONGEST_DELIVERY_MS = 150_000;
/** Whoever has not shown a token yet may send a handshake, and nothing that takes long to read or room to keep. */
const MAX_BYTES_BEFORE_HANDSHAKE = 64 * 1024;
/** A peer that falls this far behind is cut off; it catches up when it reconnects. */
const MAX_UNSENT_BYTES = 4 * MAX_FRAME_BYTES;

/** Connects editors' websockets to the service. @returns the function that cuts them all. */
export function serveSockets(router: Router, service: EditingService, log: Log): () => void {
  // One frame of a socket at a time: each may ask for a whole note, and hundreds come in one piece.
  const options = { maxPayload: MAX_FRAME_BYTES, allowSynchronousEvents: false };
  const server = new WebSocketServer({ noServer: true, ...options });
  const cutters = new Set<() => void>();

  function serve(ws: WebSocket, connection: Socket, note: NoteKey): void {
    const socket = service.connect(note, {
      send(text) {
        if (ws.bufferedAmount > MAX_UNSENT_BYTES) return ws.terminate();
        // All that is sent at one moment goes out in one piece: with many people in a note, that is half of the work.
        if (connection.writableCorked === 0) {
          connection.cork();
          process.nextTick(() => connection.uncork());
        }
        ws.send(text);
      },
      close: () => ws.close(),
    });
    const guarded = (work: () => unknown) => {
      try {
        work();
      } catch (error) {
        log.error("an editor's socket failed", error);
        ws.terminate();
      }
    };
    let deliveredBytes = 0;
    let answerBy = Infinity;
    const watch = setInterval(() => {
      const now = performance.now();
      if (now > answerBy) return cut();
      const deliveryMs = (connection.bytesWritten - deliveredBytes) / SLOWEST_BYTES_PER_MS;
      answerBy = Math.min(answerBy, now + Math.min(deliveryMs, LONGEST_DELIVERY_MS));
      ws.ping(String(connection.bytesWritten));
      guarded(() => socket.checkGrant());
    }, WATCH_MS);
    const cut = () => {
      clearInterval(watch);
      cutters.delete(cut);
      ws.terminate();
      guarded(() => socket.close());
    };
    cutters.add(cut);
    let received = 0;
    const countBytes = (bytes: Buffer) => {
      received += bytes.length;
      if (socket.isAdmitted) connection.off("data", countBytes);
      else if (received > MAX_BYTES_BEFORE_HANDSHAKE) cut();
    };
    connection.on("data", countBytes);
    ws.on("message", (data: Buffer) => guarded(() => socket.receive(data.toString())));
    ws.on("close", cut).on("error", cut);
    ws.on("pong", (pinged) => {
      deliveredBytes = Number(pinged) || 0;
      answerBy = Infinity;
    });
  }

  router.upgrade(NOTE_PATH, (call, socket, head) => {
    const note = noteOf(call);
    server.handleUpgrade(call.request, socket, head, (ws) => serve(ws, socket as Socket, note));
  });
  return () => cutters.forEach((cut) => cut());
}
