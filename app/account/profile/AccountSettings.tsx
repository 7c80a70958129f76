import Avatar from "@mui/material/Avatar";
import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { Camera, Pencil } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { GuidTools, type UserServices } from "../../../sdk/index.ts";
import { uploadResource } from "../../viewkit/uploadResource.ts";
import { cropImageFile } from "../../store/files/pictures.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { copyText } from "../../viewkit/clipboard.ts";
import { SettingButton, SettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { useConfirmDialog } from "../../uikit/dialogs/useConfirmDialog.ts";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { verifiedChannels } from "../../uikit/inputs/contactRules.ts";
import { Refusal, toastFailure } from "../../uikit/notices/failures.ts";
import { InlineNameEditor } from "../InlineNameEditor.tsx";
import { LinkButton, SettingGroup, SettingLine } from "../settings/settingControls.tsx";
import { ChangePasswordDialog } from "./ChangePasswordDialog.tsx";
import { EmailLine, MobileLine, ProfileLine } from "./contactLines.tsx";
import { DeleteAccountDialog } from "./DeleteAccountDialog.tsx";
import { LinkedAccounts } from "./LinkedAccounts.tsx";
import { useFreshUser } from "./useFreshUser.ts";

const DAY_MS = 86_400_000;
/** Enough for the largest place that shows one. Everybody who sees a name loads it. */
const AVATAR_PX = 360;

/** In a narrow window the picture goes above the lines. The reversed wrap also turns "end" into the top. */
const Columns = styled("div")({
  display: "flex",
  flexWrap: "wrap-reverse",
  alignItems: "flex-end",
  alignSelf: "stretch",
  gap: 16,
});
const Lines = styled("div")(({ theme }) => ({ flex: theme.isMobile ? 1 : "1 1 400px", minWidth: 0 }));
const DangerLink = styled(LinkButton)(({ theme }) => ({
  color: theme.palette.mode === "dark" ? "#FF8FA6" : "#CF2448",
}));

const AvatarButton = styled(ButtonBase)(({ theme }) => ({
  overflow: "hidden",
  borderRadius: "50%",
  "& .MuiAvatar-root": { width: theme.isMobile ? 40 : 120, height: theme.isMobile ? 40 : 120 },
  "& .cover": {
    position: "absolute",
    inset: 0,
    display: "grid",
    placeItems: "center",
    color: "white",
    background: "#0007",
  },
  "&:not(:hover, .Mui-focusVisible) .cover": { opacity: 0 },
}));

/** Whether two-step verification would be left without anywhere to send its codes, were this channel to go. */
async function isOnlyChannel({ account, userApi }: UserServices, channel: "email" | "mobile"): Promise<boolean> {
  return verifiedChannels(account).join() === channel && userApi.isSecurityLoginOpened();
}

const UserPicture = observer(function UserPicture({ user }: { user: UserServices }) {
  const store = useAppStore();
  const text = useText();

  const change = async () => {
    const [file] = await uploadResource("image/*");
    if (!file) return;
    const avatar = await cropImageFile(file, AVATAR_PX, AVATAR_PX);
    if (!avatar) throw new Error("the picture can't be read");
    await user.userApi.uploadAvatar(avatar, GuidTools.gen());
    await store.reloadAccount();
    void toast.success(text("setting.updatedSuccess"));
  };

  return (
    <AvatarButton
      aria-label={text("setting.changeAvatar")}
      onClick={() => toastOnError(change(), "setting.updatedFailed")}
    >
      <Avatar alt="" src={user.userApi.getUserAvatar(user.account.userGuid)} />
      <span className="cover">
        <Camera />
      </span>
    </AvatarButton>
  );
});

const NicknameLine = observer(function NicknameLine({ user }: { user: UserServices }) {
  const store = useAppStore();
  const text = useText();
  const [editing, setEditing] = useState(false);
  const label = text("setting.nickname");
  return (
    <ProfileLine>
      <span className="label">{label}</span>
      {editing ? (
        <InlineNameEditor
          label={label}
          name={user.account.displayName}
          onCommit={(displayName) => user.userApi.updateInfo({ displayName }).then(store.reloadAccount)}
          onFailure={toastFailure}
          onClose={() => setEditing(false)}
        />
      ) : (
        <>
          {user.account.displayName}
          <LinkButton aria-label={text("setting.changeLoginDeviceName")} onClick={() => setEditing(true)}>
            <Pencil size={14} />
          </LinkButton>
        </>
      )}
    </ProfileLine>
  );
});

const ContactLines = observer(function ContactLines({ user }: { user: UserServices }) {
  const store = useAppStore();
  const text = useText();
  const confirm = useConfirmDialog();

  const guardEmail = async (begin: () => void) => {
    if (await isOnlyChannel(user, "email")) void toast.warn(text("setting.warnCannotChangeUserEmail"));
    else begin();
  };

  const guardMobile = async (begin: () => void) => {
    if (!(await isOnlyChannel(user, "mobile"))) return begin();
    confirm.show({
      titleId: "mobile.changeConfirmTitle",
      contentId: "mobile.changeContent",
      confirmationId: "setting.changePhone",
      dangerousConfirm: true,
      onConfirmation() {
        confirm.close();
        begin();
      },
    });
  };

  const deleteMobile = async () => {
    try {
      if (await isOnlyChannel(user, "mobile")) return void toast.warn(text("setting.warnCannotDeleteUserMobile"));
      await user.userApi.deleteUserMobile();
      await store.reloadAccount();
      void toast.success(text("setting.deleteMobileSuccess"));
    } catch (failure) {
      toastFailure(failure, "error.deleteUserMobile", { [Refusal.InvalidMobile]: "error.deleteUserMobileNoEmail" });
    }
  };

  return (
    <>
      <EmailLine
        user={user}
        noneId="setting.unSetting"
        guardChange={(begin) => void guardEmail(begin).catch(toastFailure)}
      />
      <MobileLine
        user={user}
        noneId="setting.unSetting"
        guardChange={(begin) => void guardMobile(begin).catch(toastFailure)}
      >
        {user.account.mobile && (
          <LinkButton onClick={() => void deleteMobile()}>{text("setting.deleteMobile")}</LinkButton>
        )}
      </MobileLine>
    </>
  );
});

/** Who the user is to the account server, and the ways to change that. */
export const AccountSettings = observer(function AccountSettings() {
  const user = useFreshUser();
  const text = useText();
  const [dialog, setDialog] = useState<"password" | "delete">();
  const [now] = useState(Date.now);
  if (!user) return null;
  const { myorvEmail, created } = user.account;
  const close = () => setDialog(undefined);

  return (
    <>
      <SettingGroup titleId="setting.accountInfo">
        <Columns>
          <Lines>
            <NicknameLine user={user} />
            <ContactLines user={user} />
            {myorvEmail && (
              <ProfileLine>
                <span className="label">{text("setting.orvEmail")}</span>
                {myorvEmail}
                <LinkButton onClick={() => copyText(myorvEmail)}>{text("setting.copy")}</LinkButton>
              </ProfileLine>
            )}
            {created > 0 && (
              <ProfileLine>
                <span className="label">{text("setting.registrationDate")}</span>
                {fromNowString(text, created)}
                <SettingInfo id="setting.dateInfo" value={{ day: Math.round((now - created) / DAY_MS) }} />
              </ProfileLine>
            )}
          </Lines>
          <UserPicture user={user} />
        </Columns>
      </SettingGroup>
      <LinkedAccounts userApi={user.userApi} />
      <SettingGroup titleId="setting.manageAccount">
        <SettingLine style={{ columnGap: 24 }}>
          <SettingButton id="setting.updatedPassword" onClick={() => setDialog("password")} />
          <DangerLink onClick={() => setDialog("delete")}>{text("setting.deleteAccount")}</DangerLink>
        </SettingLine>
      </SettingGroup>
      {dialog === "password" && <ChangePasswordDialog user={user} onClose={close} />}
      {dialog === "delete" && <DeleteAccountDialog user={user} onClose={close} />}
    </>
  );
});
