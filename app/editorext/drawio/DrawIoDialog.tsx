import { observer } from "mobx-react-lite";
import { lazy, Suspense } from "react";
import { drawIoRequest } from "./drawIoRequest.ts";

const DrawIoWindow = lazy(async () => ({ default: (await import("./DrawIoWindow.tsx")).DrawIoWindow }));

/** Mounted once in a window. It shows while a diagram is edited. */
export const DrawIoDialog = observer(function DrawIoDialog() {
  const request = drawIoRequest.get();
  return <Suspense>{request && <DrawIoWindow {...request} />}</Suspense>;
});
