import { styled } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { ServerCode, type UserServices } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { NO_AREA_CODE, validateMobile, withAreaCode } from "../../uikit/inputs/contactRules.ts";
import { Refusal, toastFailure } from "../../uikit/notices/failures.ts";
import { FormDialog, FormField } from "../../uikit/dialogs/FormDialog.tsx";
import { LinkButton, SettingLine, SettingSelect } from "../settings/settingControls.tsx";

const CODE_LENGTH = 6;
const RESEND_SECONDS = 60;

/** By label, since two countries share a code. */
const AREA_CODES = {
  "setting.labelChinaAreaCode": "+86",
  "setting.labelRussiaAreaCode": "+7",
  "setting.labelUSAAreaCode": "+1",
  "setting.labelCanadaAreaCode": "+1",
  "setting.labelSingaporeAreaCode": "+65",
  "setting.labelInput": NO_AREA_CODE,
};
type Area = keyof typeof AREA_CODES;

const Spread = styled(SettingLine)({ justifyContent: "space-between", minHeight: 24 });

/** The seconds left, 0 at rest, and the function that starts them. */
function useCountdown(): [number, () => void] {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (seconds === 0) return undefined;
    const timer = setTimeout(() => setSeconds(seconds - 1), 1000);
    return () => clearTimeout(timer);
  }, [seconds]);
  return [seconds, () => setSeconds(RESEND_SECONDS)];
}

interface VerifyMobileDialogProps {
  user: UserServices;
  /** The number to verify. Without it, the user enters a new one. */
  phone?: string;
  onClose: () => void;
}

/** Makes a number the account's verified one, by a code that is sent to it. */
export function VerifyMobileDialog({ user: { userApi }, phone, onClose }: VerifyMobileDialogProps) {
  const store = useAppStore();
  const text = useText();
  const [entering, setEntering] = useState(!phone);
  const [area, setArea] = useState<Area>(phone?.startsWith("+") ? "setting.labelInput" : "setting.labelChinaAreaCode");
  const [number, setNumber] = useState(phone ?? "");
  const [code, setCode] = useState("");
  const [sending, setSending] = useState(false);
  const [seconds, startCountdown] = useCountdown();
  const mobile = withAreaCode(AREA_CODES[area], number.trim());
  const valid = validateMobile(mobile);

  const sendCode = async () => {
    setSending(true);
    try {
      await userApi.sendSmsCode(mobile);
      void toast.success(text("setting.sendSmsSuccess"));
      startCountdown();
    } catch (failure) {
      toastFailure(failure, "error.getVerifyCode", {
        [Refusal.InvalidMobile]: "setting.textMobileInvalid",
        [ServerCode.TooOften]: "error.frequentOverflow",
      });
    }
    setSending(false);
  };

  const verify = async () => {
    try {
      await userApi.verifySmsCode(mobile, code.trim());
      await store.reloadAccount();
      void toast.success(text("setting.updatedSuccess"));
      onClose();
    } catch (failure) {
      toastFailure(failure, undefined, { [Refusal.InvalidCode]: "error.invalidVerifyCode" });
    }
  };

  return (
    <FormDialog
      titleId={phone ? "setting.verifyMobile" : "setting.resetMobile"}
      canCommit={valid && code.trim().length === CODE_LENGTH}
      onCommit={verify}
      onClose={onClose}
    >
      {entering ? (
        <>
          <SettingSelect<Area>
            labelId="setting.mobile"
            minWidth={0}
            options={Object.keys(AREA_CODES) as Area[]}
            optionText={(option) => text(option)}
            value={area}
            onChange={setArea}
          />
          <FormField autoFocus type="tel" labelId="setting.mobile" value={number} onChange={setNumber} />
        </>
      ) : (
        <Spread>
          {text("setting.mobile")} {number}
          <LinkButton onClick={() => setEntering(true)}>{text("setting.changePhone")}</LinkButton>
        </Spread>
      )}
      <Spread>
        {text("setting.captcha")}
        <LinkButton disabled={!valid || sending || seconds > 0} onClick={() => void sendCode()}>
          {text("setting.getCaptcha", { second: seconds > 0 ? `(${seconds}s)` : "" })}
        </LinkButton>
      </Spread>
      <FormField labelId="setting.captcha" value={code} onChange={setCode} />
    </FormDialog>
  );
}
