import { styled } from "@mui/material/styles";
import { useState } from "react";
import { type AccountEntity, OrvSdkError, rendererSdk } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { KEY_ORV_DEVICE_ID, LocalStore } from "../../store/localStore.ts";
import { moveFocusInRow } from "../../uikit/controls/moveFocusInRow.ts";
import type { InputErrorOptions } from "../../uikit/controls/InputError.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { DialogCloseButton } from "../../uikit/dialogs/DialogFrame.tsx";
import { DialogDetail, DialogTitle } from "../../uikit/dialogs/dialogKit.tsx";
import { getDeviceName, getDeviceType } from "../../account/security/deviceInfo.ts";
import { LoginButton, TabButton, TabRow } from "./loginControls.ts";
import { CODE_LENGTH, VerifyCodeSection, type VerifyMethod } from "./VerifyCodeSection.tsx";

export interface VerificationData {
  userGuid: string;
  /** Masked by the server; empty or "****" when the account has none. */
  userFuzzyMobile: string;
  userFuzzyEmail: string;
  /** As typed at the sign-in, or empty. */
  password: string;
}

interface VerifyViewProps {
  data: VerificationData;
  serverUrl: string;
  className?: string;
  withCloseButton?: boolean;
  onClose?: () => void;
  /** A failure shows like one of the verification itself. */
  onSuccess: (account: AccountEntity, deviceId: string) => void | Promise<void>;
  /** These three replace the values of this device. */
  deviceName?: string;
  deviceType?: string;
  deviceId?: string;
}

const Title = styled(DialogTitle)({ marginBottom: 8, paddingRight: 16, fontSize: 18, fontWeight: 600 });
const Methods = styled(TabRow)({ margin: "16px 0" });

/** Has a code sent by SMS or e-mail, and with it registers this device and signs in. */
export function VerifyView({
  data,
  serverUrl,
  className,
  withCloseButton = true,
  onClose,
  onSuccess,
  ...device
}: VerifyViewProps) {
  const text = useText();
  const addresses = { mobile: data.userFuzzyMobile, email: data.userFuzzyEmail };
  const methods = (["mobile", "email"] as const).filter((name) => addresses[name] && addresses[name] !== "****");
  const [method, setMethod] = useState<VerifyMethod>(methods[0] ?? "email");
  const [codes, setCodes] = useState({ mobile: "", email: "" });
  const [error, setError] = useState<InputErrorOptions>();
  const [busy, setBusy] = useState(false);
  const complete = codes[method].length === CODE_LENGTH;

  const showFailure = (err: unknown) => {
    setError({
      helperText: OrvSdkError.isCaptchaInvalidError(err) ? text("error.login.captcha") : describeFailure(err),
    });
  };

  const verify = async () => {
    if (busy || !complete) return;
    setBusy(true);
    try {
      const { account, deviceId } = await rendererSdk.accountApi.registerDevice(
        serverUrl,
        method,
        codes[method],
        device.deviceId || (LocalStore.get(KEY_ORV_DEVICE_ID) ?? ""),
        device.deviceName || getDeviceName(),
        device.deviceType || getDeviceType(),
        data.userGuid,
        data.password,
      );
      await onSuccess(account, deviceId);
    } catch (err) {
      showFailure(err);
    } finally {
      setBusy(false);
    }
  };

  const choose = (chosen: VerifyMethod) => {
    setMethod(chosen);
    if (chosen !== method) setError(undefined);
  };

  return (
    <div className={className}>
      <Title id="login.secure.title" />
      <DialogDetail id="login.secure.detail" />
      <Methods role="tablist" onKeyDown={moveFocusInRow}>
        {methods.map((name) => (
          <TabButton
            key={name}
            role="tab"
            aria-selected={name === method}
            tabIndex={name === method ? 0 : -1}
            onClick={() => choose(name)}
          >
            {text(name === "mobile" ? "login.secure.sms" : "login.secure.email")}
          </TabButton>
        ))}
      </Methods>
      {methods.map((name) => (
        <VerifyCodeSection
          key={name}
          method={name}
          address={addresses[name]}
          shown={name === method}
          code={codes[name]}
          error={name === method ? error : undefined}
          onCodeChange={(code) => {
            setCodes({ ...codes, [name]: code });
            setError(undefined);
          }}
          onSendCode={() => rendererSdk.accountApi.sendCaptcha(serverUrl, name, data.userGuid)}
          onSendFailed={showFailure}
          onEnter={() => void verify()}
        />
      ))}
      <LoginButton fullWidth loading={busy} disabled={!complete} onClick={() => void verify()}>
        {text("login.secure")}
      </LoginButton>
      {withCloseButton && <DialogCloseButton onClick={onClose} />}
    </div>
  );
}
