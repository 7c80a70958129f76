import Dialog, { type DialogProps } from "@mui/material/Dialog";
import { styled } from "@mui/material/styles";
import { useEffect, useEffectEvent, useRef } from "react";
import { z } from "zod";
import { useText } from "../../texts/useText.ts";
import type { OutsideAccount } from "./signIn.ts";

const answerSchema = z.object({ userId: z.string().min(1), accessToken: z.string().min(1) });

const Frame = styled("iframe")({ maxWidth: "100%", border: 0, backgroundColor: "white" });

interface SocialLoginDialogProps extends Pick<DialogProps, "open" | "classes"> {
  url: string;
  width?: string;
  height?: string;
  onClose: () => void;
  onSuccess: (account: OutsideAccount) => void;
}

/** Shows an outside account's sign-in page and takes its answer, from that page only. */
export function SocialLoginDialog({
  url,
  width = "300px",
  height = "300px",
  onSuccess,
  ...dialog
}: SocialLoginDialogProps) {
  const text = useText();
  const frame = useRef<HTMLIFrameElement>(null);

  const receive = useEffectEvent(({ source, origin, data }: MessageEvent) => {
    if (!source || source !== frame.current?.contentWindow || origin !== new URL(url).origin) return;
    const answer = answerSchema.safeParse(data);
    if (answer.success) onSuccess(answer.data);
  });
  useEffect(() => {
    const listener = (event: MessageEvent) => receive(event);
    window.addEventListener("message", listener);
    return () => window.removeEventListener("message", listener);
  }, []);

  return (
    <Dialog
      {...dialog}
      maxWidth="md"
      slotProps={{ paper: { "aria-label": text("login.loginText"), sx: { borderRadius: "12px" } } }}
    >
      <Frame ref={frame} title="socialLoginIframe" src={url} style={{ width, height }} />
    </Dialog>
  );
}
