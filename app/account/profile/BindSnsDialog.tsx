import { styled } from "@mui/material/styles";
import { useEffect, useEffectEvent, useId, useRef, useState } from "react";
import { z } from "zod";
import type { UserApi } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import { DialogCloseButton, DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { DialogTitle } from "../../uikit/dialogs/dialogKit.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import type { OutsideService } from "./outsideServices.ts";

declare global {
  interface Window {
    /** The desktop shell calls it when its binding window has a result. */
    onBindResult?: (result: unknown) => void;
  }
}

const DIALOG_PADDING_PX = 24;

const bindResult = z.object({
  from: z.literal("orvella"),
  error: z.looseObject({ message: z.string().optional(), returnMessage: z.string().optional() }).nullish(),
});

const Frame = styled("iframe")({
  maxWidth: "100%",
  marginTop: 16,
  border: 0,
  borderRadius: 6,
  backgroundColor: "white",
});

/** Anything but a result of the binding page is ignored. */
function takeResult(data: unknown, onDone: (ok: boolean) => void): void {
  const result = bindResult.safeParse(data).data;
  if (!result) return;
  const { error } = result;
  if (error)
    void toast.error(formatText("setting.errorBindSns", { message: error.returnMessage ?? error.message ?? "" }));
  onDone(!error);
}

function bindingUrl(userApi: UserApi, { snsType, frame }: OutsideService): string {
  const webAppName = window.orvApp.isMobile ? "mapp" : "xapp";
  if (!frame) return userApi.getBindSnsUrl(snsType, false, "", encodeURIComponent(`webAppName=${webAppName}`));
  const styleSheet = `${location.origin}/${webAppName}/sns/weChat.css`.replace("http:", "https:");
  const extra = snsType === "weixin" ? `href=${encodeURIComponent(styleSheet)}` : "";
  return userApi.getBindSnsUrl(snsType, true, location.origin, extra);
}

/** For a service that can't be shown in a frame. A window that is closed without a result reports nothing. */
export function bindInWindow(userApi: UserApi, service: OutsideService, onDone: (ok: boolean) => void): void {
  window.onBindResult = (result) => takeResult(result, onDone);
  const options = { resultCallback: "onBindResult", size: { width: 720, height: 400 } };
  window.orvApp.windowManager.bindQQ(bindingUrl(userApi, service), options);
}

interface BindSnsDialogProps {
  userApi: UserApi;
  service: OutsideService;
  onClose: (ok: boolean) => void;
}

/** Shows the account server's binding page and takes its result, from that frame only. */
export function BindSnsDialog({ userApi, service, onClose }: BindSnsDialogProps) {
  const titleElementId = useId();
  const frame = useRef<HTMLIFrameElement>(null);
  // It holds the token, and a renewed one must not load the page again.
  const [url] = useState(() => bindingUrl(userApi, service));
  const titleId = `title.${service.name}Login` as const;
  const dismiss = () => onClose(false);

  const receive = useEffectEvent(({ source, data }: MessageEvent) => {
    if (source && source === frame.current?.contentWindow) takeResult(data, onClose);
  });
  useEffect(() => {
    const listener = (event: MessageEvent) => receive(event);
    window.addEventListener("message", listener);
    return () => window.removeEventListener("message", listener);
  }, []);

  const width = (service.frame?.width ?? 0) + 2 * DIALOG_PADDING_PX;
  return (
    <DialogFrame open width={width} aria-labelledby={titleElementId} onClose={dismiss}>
      <DialogTitle elementId={titleElementId} id={titleId} />
      <DialogCloseButton onClick={dismiss} />
      <Frame ref={frame} title={formatText(titleId)} src={url} style={service.frame} />
    </DialogFrame>
  );
}
