import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef } from "react";
import { GuidTools } from "../../../sdk/index.ts";

const REPLY = "MESSAGE_RESULT";
const REPLY_TIMEOUT_MS = 1000;

export interface OrvFrameMessage {
  type: string;
  data?: unknown;
  /** Of a request and its reply. */
  callbackId?: string;
  /** Of everything but the owner's one-way messages. */
  frameKey?: string;
  /** Of a reply. */
  result?: unknown;
}

/** Messages go only to a page of the application's own origin; the owner of any other page can only listen. */
export interface OrvIFrameHandle {
  readonly iframe: HTMLIFrameElement | null;
  /** Resolves with the page's answer, and fails when none comes within a second. */
  postMessageWithResult(message: OrvFrameMessage): Promise<unknown>;
  postMessage(message: OrvFrameMessage): Promise<void>;
  focus(): void;
  reload(): void;
}

export interface OrvIFrameProps {
  src: string;
  /** Unique in the window. The page finds it in its address and repeats it in each message. */
  frameKey: string;
  title: string;
  /** Of the address, behind everything else. */
  fragment?: string;
  className?: string;
  scrolling?: "no" | "auto" | "yes";
  onMessage?: (message: OrvFrameMessage) => void;
  ref?: Ref<OrvIFrameHandle>;
}

/** The resolvers of the requests that wait for their reply, by callback id. */
const pending = new Map<string, (result: unknown) => void>();

function post(frame: HTMLIFrameElement | null, message: OrvFrameMessage): void {
  if (!frame?.contentWindow) throw new Error("no iframe window");
  frame.contentWindow.postMessage(message, location.origin);
}

function ask(frame: HTMLIFrameElement | null, message: OrvFrameMessage): Promise<unknown> {
  const request = { ...message, callbackId: GuidTools.gen() };
  return new Promise((resolve, reject) => {
    post(frame, request);
    const timer = setTimeout(() => {
      pending.delete(request.callbackId);
      reject(new Error(`postMessageWithResult timeout, ${JSON.stringify(request)}`));
    }, REPLY_TIMEOUT_MS);
    pending.set(request.callbackId, (result) => {
      clearTimeout(timer);
      pending.delete(request.callbackId);
      resolve(result);
    });
  });
}

/** Shows a page in a frame and carries the messages between that page, and no other, and its owner. */
export function OrvIFrame(props: OrvIFrameProps) {
  const { src, frameKey, title, fragment = "", className, scrolling = "no", onMessage, ref } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  const query = `${src.includes("?") ? "&" : "?"}frameKey=${encodeURIComponent(frameKey)}`;
  const address = `${src}${query}${fragment && `#${fragment}`}`;

  useImperativeHandle(
    ref,
    () => ({
      get iframe() {
        return frame.current;
      },
      postMessageWithResult: (message) => ask(frame.current, { ...message, frameKey }),
      postMessage: async (message) => post(frame.current, message),
      focus: () => frame.current?.focus(),
      // The location of a page of another origin can't be told to reload.
      reload: () => frame.current?.setAttribute("src", address),
    }),
    [frameKey, address],
  );

  const receive = useEffectEvent(({ source, origin, data: message }: MessageEvent<OrvFrameMessage | null>) => {
    if (!source || source !== frame.current?.contentWindow || message?.frameKey !== frameKey) return;
    if (origin !== new URL(address, location.href).origin) return;
    if (message.type === REPLY) pending.get(message.callbackId ?? "")?.(message.result);
    else onMessage?.(message);
  });
  useEffect(() => {
    const listener = (event: MessageEvent<OrvFrameMessage | null>) => receive(event);
    window.addEventListener("message", listener);
    return () => window.removeEventListener("message", listener);
  }, []);

  return <iframe ref={frame} id={frameKey} src={address} title={title} className={className} scrolling={scrolling} />;
}
