import { observer } from "mobx-react-lite";
import { drawIoRequest } from "./drawIoRequest.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const DrawIoWindow = lazyComponent(async () => (await import("./DrawIoWindow.tsx")).DrawIoWindow);

/** Mounted once in a window. It shows while a diagram is edited. */
export const DrawIoDialog = observer(function DrawIoDialog() {
  const request = drawIoRequest.get();
  return request && <DrawIoWindow {...request} />;
});
