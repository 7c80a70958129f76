// The page's line to the view that frames it.
import { dispatch, type FromPage, type Handlers, type PageAnswers, type ToPage } from "./protocol.ts";

export const query = new URLSearchParams(location.search);
const frameKey = query.get("frameKey");

export type Answers = { [Type in keyof PageAnswers]: (data: string) => PageAnswers[Type] };

export function post<Type extends keyof FromPage>(type: Type, data?: FromPage[Type]): void {
  if (frameKey) parent.postMessage({ type, data, frameKey }, location.origin);
}

/** At once, since the next keys are meant for what answers this one. */
export function postKey<Type extends "Hotkeys" | "setTitleFocus">(type: Type, data?: FromPage[Type]): void {
  const message = { data: { type, data, frameKey }, origin: location.origin, source: window };
  if (frameKey) parent.dispatchEvent(new MessageEvent("message", message));
}

/** Hears the framing window only: a note may hold frames of its own. */
export function listen(handlers: Handlers<ToPage>, answers: Answers): void {
  addEventListener(
    "message",
    ({ source, origin, data: message }: MessageEvent<{ type: string; callbackId?: string }>) => {
      if (source !== parent || parent === window || origin !== location.origin) return;
      const { callbackId } = message;
      if (!callbackId) return void dispatch(handlers, message);
      const result = dispatch<Record<keyof PageAnswers, string>>(answers, message);
      parent.postMessage({ type: "MESSAGE_RESULT", callbackId, result, frameKey }, location.origin);
    },
  );
}
