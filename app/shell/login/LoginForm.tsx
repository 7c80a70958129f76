import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { Cloud, Server } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { type AccountEntity, rendererSdk } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { keepFocus } from "../../uikit/controls/keepFocus.ts";
import { moveFocusInRow } from "../../uikit/controls/moveFocusInRow.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";
import { AppLogo } from "../../uikit/icons/appIcons.tsx";
import { KEY_LOGIN_AGAIN, LocalStore } from "../../store/localStore.ts";
import { getWebSiteUrl } from "../../store/serverAddresses.ts";
import { LoginButton, LoginInput, TabButton, TabRow } from "./loginControls.ts";
import { fieldsOfMode, type LoginType } from "./loginFields.ts";
import { LoginFooter } from "./LoginFooter.tsx";
import { OutsideAccounts } from "./OutsideAccounts.tsx";
import { RememberedAccount } from "./RememberedAccount.tsx";
import { useLoginForm } from "./useLoginForm.ts";
import { VerifyDialog } from "./VerifyDialog.tsx";

const Form = styled("div")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  boxSizing: "border-box",
  padding: "40px 40px 24px",
  color: theme.color.baseText,
}));

const Title = styled("h1")({
  display: "flex",
  alignItems: "center",
  gap: 10,
  margin: "0 0 28px",
  fontSize: 26,
  fontWeight: 700,
  letterSpacing: -0.3,
  "& svg": { marginLeft: -5, fontSize: 44 },
});

const Choices = styled("div")({ display: "flex", alignItems: "center", justifyContent: "space-between" });
const Fields = styled("form")({
  display: "grid",
  gridTemplateColumns: "minmax(0, 1fr)",
  gap: 14,
  margin: "20px 0 22px",
});

const ForgotLink = styled("a")(({ theme }) => ({
  alignSelf: "center",
  marginTop: 14,
  color: theme.color.forgetPassword,
  fontSize: 13,
  textDecoration: "none",
  "&:hover": { color: theme.color.primaryActive },
}));

interface LoginFormProps {
  type: LoginType;
  privateServer: boolean;
  onTypeChange: (type: LoginType) => void;
  onServerChange: () => void;
  onUserSelected: (account: AccountEntity) => void;
  className?: string;
}

/** Signs in, signs up, or signs in at a private server. */
export function LoginForm({
  type,
  privateServer,
  onTypeChange,
  onServerChange,
  onUserSelected,
  className,
}: LoginFormProps) {
  const text = useText();
  const mode = privateServer ? "privateServer" : type;
  const form = useLoginForm(mode);
  const [accounts, setAccounts] = useState<AccountEntity[]>([]);
  const selectAccount = (account: AccountEntity) => {
    const password = account.userId === form.fields.userId ? form.fields.password : "";
    form.change({ userId: account.userId, password, serverUrl: account.serverUrl });
    onUserSelected(account);
  };

  const remember = useEffectEvent((remembered: AccountEntity[]) => {
    setAccounts(remembered);
    // Whoever has a new password or address logs in where their account is. The form itself begins elsewhere.
    const userGuid = LocalStore.get(KEY_LOGIN_AGAIN);
    LocalStore.remove(KEY_LOGIN_AGAIN);
    const account = remembered.find((each) => each.userGuid === userGuid);
    if (!account) return;
    selectAccount(account);
    form.focus("password");
  });
  useEffect(() => logFailure(rendererSdk.accountApi.getAccounts().then(remember), "Failed to read the accounts"), []);

  const forgotLink = (
    <ForgotLink href={`${getWebSiteUrl()}/login?forgotPassword=true`} target="_blank" rel="noopener">
      {text("login.forgetPassword")}
    </ForgotLink>
  );

  // Without it a browser has neither storage keys nor the worker that synchronises.
  if (!window.isSecureContext)
    return (
      <Form className={className}>
        <Title>
          <AppLogo />
          {text("login.orvella")}
        </Title>
        <p role="alert" style={{ margin: 0, whiteSpace: "pre-line" }}>
          {text("login.needsHttps", { address: `http://localhost${location.port && `:${location.port}`}` })}
        </p>
        {forgotLink}
      </Form>
    );

  const signingUp = mode === "signUp";
  return (
    <Form className={className}>
      <Title>
        <AppLogo />
        {text(privateServer ? "login.privateServer" : "login.orvella")}
      </Title>
      <Choices>
        <TabRow role="tablist" onMouseDown={keepFocus} onKeyDown={moveFocusInRow}>
          <TabButton
            role="tab"
            aria-selected={!signingUp}
            tabIndex={signingUp ? -1 : 0}
            onClick={() => onTypeChange("login")}
          >
            {text("login.loginText")}
          </TabButton>
          {!privateServer && (
            <TabButton
              role="tab"
              aria-selected={signingUp}
              tabIndex={signingUp ? 0 : -1}
              onClick={() => onTypeChange("signUp")}
            >
              {text("login.singUpText")}
            </TabButton>
          )}
        </TabRow>
        {window.orvApp.isDesktopApp && (
          <StyledTooltip title={text("login.changeServer")}>
            <IconButton aria-pressed={privateServer} onClick={onServerChange}>
              {privateServer ? <Cloud size={18} /> : <Server size={18} />}
            </IconButton>
          </StyledTooltip>
        )}
      </Choices>
      <Fields onSubmit={(event) => event.preventDefault()}>
        <LoginInput
          {...form.bind("userId")}
          autoFocus
          placeholder={text("login.userId")}
          inputProps={{ autoComplete: "username", spellCheck: false }}
          selectable={!signingUp && accounts.length > 0}
          selectList={accounts}
          renderMenuItem={(account) => <RememberedAccount account={account} onClick={() => selectAccount(account)} />}
          onSelectItem={selectAccount}
        />
        <LoginInput
          {...form.bind("password")}
          type="password"
          placeholder={text("login.userPassword")}
          inputProps={{ autoComplete: signingUp ? "new-password" : "current-password" }}
        />
        {signingUp && (
          <LoginInput
            {...form.bind("password2")}
            type="password"
            placeholder={text("login.confirmPassword")}
            inputProps={{ autoComplete: "new-password" }}
          />
        )}
        {privateServer && (
          <LoginInput
            {...form.bind("serverUrl")}
            placeholder={text("login.serverUrl")}
            inputProps={{ spellCheck: false }}
          />
        )}
      </Fields>
      <LoginButton
        fullWidth
        loading={form.busy}
        disabled={fieldsOfMode[mode].some((name) => !form.fields[name])}
        onClick={() => void form.submit()}
      >
        {text(signingUp ? "login.singUpText" : "login.loginText")}
      </LoginButton>
      {mode === "login" && (
        <>
          {forgotLink}
          <OutsideAccounts busy={form.busy} onBusyChange={form.setBusy} />
        </>
      )}
      <LoginFooter privateServer={privateServer} />
      <VerifyDialog data={form.verification} serverUrl={form.serverUrl} onClose={form.closeVerification} />
    </Form>
  );
}
