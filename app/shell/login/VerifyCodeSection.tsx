import { keyframes, styled } from "@mui/material/styles";
import { useRef, useState } from "react";
import { Logger } from "../../../base/index.ts";
import { useText } from "../../texts/useText.ts";
import type { InputErrorOptions } from "../../uikit/controls/InputError.tsx";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { CountdownText } from "../../uikit/feedback/CountdownText.tsx";
import { LoginInput } from "./loginControls.ts";

export const CODE_LENGTH = 6;
const RESEND_SECONDS = 59;

/** As the server names them. */
export type VerifyMethod = "mobile" | "email";

const slideIn = keyframes({ from: { opacity: 0, translate: "16px 0" } });

const Section = styled("div")(({ theme }) => ({
  marginBottom: 22,
  "@media not (prefers-reduced-motion)": { animation: `${slideIn} 0.2s ease-out` },
  "& .line": {
    display: "flex",
    flexWrap: "wrap",
    justifyContent: "space-between",
    gap: "0 8px",
    color: theme.color.infoText,
    fontSize: 12,
    lineHeight: "20px",
  },
  "& .address": { margin: "2px 0 16px", fontSize: 15, fontWeight: 600, overflowWrap: "anywhere" },
  "& .address + .line": { marginBottom: 6 },
  "& .send": { color: theme.color.primaryActive, fontWeight: 600 },
}));

interface VerifyCodeSectionProps {
  method: VerifyMethod;
  /** The masked phone number or e-mail address. */
  address: string;
  /** A hidden section stays mounted, so that its countdown goes on. */
  shown: boolean;
  code: string;
  error: InputErrorOptions | undefined;
  onCodeChange: (code: string) => void;
  onSendCode: () => Promise<unknown>;
  onSendFailed: (err: unknown) => void;
  onEnter: () => void;
}

/** Where the code goes, the button that sends it, and its field. */
export function VerifyCodeSection({ method, address, shown, code, error, ...on }: VerifyCodeSectionProps) {
  const text = useText();
  const [state, setState] = useState<"idle" | "sending" | "sent">("idle");
  const [helpShown, setHelpShown] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const textId = method === "mobile" ? "login.sms" : "login.email";

  const send = async () => {
    setState("sending");
    input.current?.focus();
    try {
      await on.onSendCode();
      setState("sent");
    } catch (err) {
      Logger.error("Failed to send the verification code", { err });
      setState("idle");
      on.onSendFailed(err);
    }
  };

  return (
    <Section role="tabpanel" hidden={!shown}>
      <div className="line">
        {text(textId)}
        <StyledTooltip
          describeChild
          title={text(`${textId}.tooltip`)}
          placement="top-end"
          open={helpShown}
          onOpen={() => setHelpShown(true)}
          onClose={() => setHelpShown(false)}
          // Time to read it. A tap elsewhere closes it before.
          leaveTouchDelay={60_000}
          slotProps={{ transition: { timeout: 600 } }}
        >
          {/* A short tap ends before the tooltip would open by itself. */}
          <TextButton onClick={() => setHelpShown(true)}>{text(`${textId}.disable`)}</TextButton>
        </StyledTooltip>
      </div>
      <div className="address">{address}</div>
      <div className="line">
        {text("login.captcha")}
        {state === "sent" ? (
          <CountdownText
            messageId="login.captcha.resend"
            variantName="count"
            totalSeconds={RESEND_SECONDS}
            onEnd={() => setState("idle")}
          />
        ) : (
          <TextButton className="send" disabled={state === "sending"} onClick={() => void send()}>
            {text("login.get.captcha")}
          </TextButton>
        )}
      </div>
      <LoginInput
        value={code}
        placeholder={text("login.captcha.placeholder")}
        inputRef={input}
        inputProps={{ inputMode: "numeric", autoComplete: "one-time-code" }}
        error={!!error}
        options={error}
        onChange={(event) => on.onCodeChange(event.target.value.trim().slice(0, CODE_LENGTH))}
        onEnterInput={on.onEnter}
      />
    </Section>
  );
}
