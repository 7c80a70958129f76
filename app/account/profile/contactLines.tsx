import { styled } from "@mui/material/styles";
import { TriangleAlert } from "lucide-react";
import { observer } from "mobx-react-lite";
import { type ReactNode, useState } from "react";
import type { UserServices } from "../../../sdk/index.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { isPlaceholderEmail, validateEmail, validateMobile } from "../../uikit/inputs/contactRules.ts";
import { LinkButton, SettingLine } from "../settings/settingControls.tsx";
import { ChangeEmailDialog } from "./ChangeEmailDialog.tsx";
import { VerifyMobileDialog } from "./VerifyMobileDialog.tsx";

/** A label, a value, and links that show while the line is pointed at or holds the focus. */
export const ProfileLine = styled(SettingLine)(({ theme }) => ({
  overflowWrap: "anywhere",
  "& > .label": { width: theme.isMobile ? 110 : 150, color: theme.color.infoText },
  "@media (hover: hover)": { "&:not(:hover, :focus-within) > button": { opacity: 0 } },
}));

function UnverifiedMark({ id }: { id: MessageId }) {
  const text = useText();
  return (
    <StyledTooltip title={text(id)}>
      <TriangleAlert role="img" size={16} color="#E8930C" />
    </StyledTooltip>
  );
}

interface ContactLineProps {
  user: UserServices;
  /** What stands for a missing value. */
  noneId: MessageId;
  className?: string;
  /** Decides whether the change may begin. Without it, it begins at once. */
  guardChange?: (begin: () => void) => void;
  /** Further links. */
  children?: ReactNode;
}

export const EmailLine = observer(function EmailLine({ user, noneId, className, guardChange }: ContactLineProps) {
  const text = useText();
  const [changing, setChanging] = useState(false);
  const { account, userApi } = user;
  const email = isPlaceholderEmail(account.email) ? "" : (account.email ?? "");
  const unverified = email !== "" && !account.emailVerify;
  const begin = () => setChanging(true);

  const sendLink = () =>
    userApi.sendVerifyEmail().then(
      () => void toast.success(text("setting.successSendVerifyEmail")),
      () => void toast.error(text("setting.errorSendVerifyEmail")),
    );

  return (
    <ProfileLine role="group" aria-label={text("setting.Email")} className={className}>
      <span className="label">{text("setting.Email")}</span>
      {email || text(noneId)}
      {unverified && <UnverifiedMark id="setting.labelEmailNotVerified" />}
      {unverified && validateEmail(email) && (
        <LinkButton onClick={() => void sendLink()}>{text("setting.labelSendVerifyEmail")}</LinkButton>
      )}
      <LinkButton onClick={guardChange ? () => guardChange(begin) : begin}>{text("setting.changeEmail")}</LinkButton>
      {changing && <ChangeEmailDialog user={user} onClose={() => setChanging(false)} />}
    </ProfileLine>
  );
});

export const MobileLine = observer(function MobileLine({
  user,
  noneId,
  className,
  guardChange,
  children,
}: ContactLineProps) {
  const text = useText();
  const [dialog, setDialog] = useState<{ phone?: string }>();
  const { mobile, mobileVerify } = user.account;
  const begin = () => setDialog({});
  return (
    <ProfileLine role="group" aria-label={text("setting.phone")} className={className}>
      <span className="label">{text("setting.phone")}</span>
      {mobile || text(noneId)}
      {mobile && !mobileVerify && <UnverifiedMark id="setting.labelMobileNotVerified" />}
      {mobile && !mobileVerify && validateMobile(mobile) && (
        <LinkButton onClick={() => setDialog({ phone: mobile })}>{text("setting.labelVerifyMobile")}</LinkButton>
      )}
      <LinkButton onClick={guardChange ? () => guardChange(begin) : begin}>
        {text(mobile ? "setting.changePhone" : "setting.bound")}
      </LinkButton>
      {children}
      {dialog && <VerifyMobileDialog user={user} phone={dialog.phone} onClose={() => setDialog(undefined)} />}
    </ProfileLine>
  );
});
