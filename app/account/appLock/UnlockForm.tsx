import { styled } from "@mui/material/styles";
import { LockKeyhole } from "lucide-react";
import { type SubmitEvent, useState } from "react";
import { rendererSdk } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { readDisplaySettings } from "../../store/settings/displaySettings.ts";
import { UserSettings } from "../../store/settings/UserSettings.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { SettingButton } from "../../uikit/dialogs/settingKit.tsx";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";
import { WindowSystemButtons } from "../../viewkit/window/WindowSystemButtons.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { LinkButton } from "../settings/settingControls.tsx";
import { appLock } from "./AppLock.ts";
import { genLockerAESPassword } from "./genLockerAESPassword.ts";

const TitleRow = styled("div")({ display: "flex", "& > :first-of-type": { flex: 1 } });

const Form = styled("form")(({ theme }) => ({
  display: "grid",
  gap: 8,
  width: 280,
  margin: "auto",
  paddingBottom: 48,
  fontSize: 14,
  textAlign: "center",
  "& > svg": { margin: "auto" },
  "& h2": { margin: "4px 0 20px", fontSize: 20, fontWeight: 500 },
  "& [role=alert]": { minHeight: 20, color: theme.color.error, fontSize: 13 },
  "& footer": { marginTop: 20, color: theme.color.infoText },
}));

/** From the database, not the store: this window may not have its user yet, or the password from before a change. */
async function isLockPassword(password: string): Promise<boolean> {
  const account = await rendererSdk.accountApi.getCurrentAccount();
  if (!account) return false;
  const { appLockData } = readDisplaySettings(await new UserSettings(rendererSdk.getUserService(account)).all());
  return appLockData.password === (await genLockerAESPassword(account.userGuid, password));
}

/** If signing out fails the lock stays, or a reload would show the notes. */
async function leaveForLogin(): Promise<void> {
  const account = await rendererSdk.accountApi.getCurrentAccount();
  if (account) await rendererSdk.accountApi.logout(account);
  await window.orvApp.windowManager.endOtherWindows(true);
  await appLock.release();
}

/** The two ways out of the lock: its password, or signing in anew. */
export function UnlockForm() {
  const text = useText();
  const [password, setPassword] = useState("");
  const [error, setError] = useState("");
  const showFailure = (failure: unknown) => setError(describeFailure(failure));

  const unlock = (event: SubmitEvent) => {
    event.preventDefault();
    const field = event.currentTarget.querySelector("input");
    isLockPassword(password)
      .then((right) => {
        if (right) return appLock.release();
        setError(text("error.appLock.password"));
        field?.focus();
        field?.select();
      })
      .catch(showFailure);
  };

  return (
    <>
      <TitleRow>
        <WindowHeader withDragLayer />
        <WindowSystemButtons />
      </TitleRow>
      <Form onSubmit={unlock}>
        <LockKeyhole size={56} strokeWidth={1.25} />
        <h2>{text("appLock.Locked")}</h2>
        <OrvInput
          type="password"
          placeholder={text("placeholder.input.appLock")}
          value={password}
          error={error !== ""}
          inputRef={focusWhenShown}
          onChange={({ target }) => {
            setPassword(target.value);
            setError("");
          }}
        />
        {/* Not the field's own tooltip, which would be behind the cover. */}
        <div role="alert">{error}</div>
        <SettingButton fullWidth type="submit" id="button.unlock" disabled={!password} />
        <footer>
          {text("title.appLock.forgotPassword")}{" "}
          <LinkButton type="button" onClick={() => void leaveForLogin().catch(showFailure)}>
            {text("common.reLogin")}
          </LinkButton>
        </footer>
      </Form>
    </>
  );
}

/** A moment later than `autoFocus` would: the cover opens only after its content is in place. */
function focusWhenShown(input: HTMLInputElement | null): void {
  queueMicrotask(() => input?.focus());
}
