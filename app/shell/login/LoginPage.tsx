import { styled } from "@mui/material/styles";
import { useState } from "react";
import { DesktopTitleHeader } from "../../viewkit/window/DesktopTitleHeader.tsx";
import { LoginBackdrop } from "./LoginBackdrop.tsx";
import type { LoginType } from "./loginFields.ts";
import { LoginForm } from "./LoginForm.tsx";
import { isOnPrivateServer } from "./RememberedAccount.tsx";

/** The card fills the window below this width. */
const narrow = "@media (max-width: 440px)";

const Page = styled("div")(({ theme }) => ({
  position: "relative",
  isolation: "isolate",
  display: "flex",
  flexDirection: "column",
  height: "100%",
  backgroundColor: theme.backgroundColor.loginForm,
  [narrow]: { "& > svg": { display: "none" } },
}));

const Stage = styled("main")({ display: "flex", flex: 1, minHeight: 0, overflow: "auto" });

const Card = styled(LoginForm)(({ theme }) => {
  const wholeScreen = { width: "100%", minHeight: "100%", borderRadius: 0, boxShadow: "none" };
  return {
    width: 400,
    minHeight: 592,
    margin: "auto",
    borderRadius: 16,
    backgroundColor: theme.backgroundColor.loginForm,
    boxShadow: `0 24px 64px ${theme.palette.mode === "dark" ? "rgba(0, 0, 0, 0.45)" : "rgba(38, 78, 150, 0.18)"}`,
    [narrow]: wholeScreen,
    ...(theme.isMobile && wholeScreen),
  };
});

function firstType(): LoginType {
  return new URLSearchParams(location.search).get("loginType") === "signUp" ? "signUp" : "login";
}

export function LoginPage() {
  const [type, setType] = useState(firstType);
  const [privateServer, setPrivateServer] = useState(false);

  const chooseServer = (isPrivate: boolean) => {
    setType("login");
    setPrivateServer(isPrivate);
  };

  return (
    <Page className="orvella-login-page">
      <LoginBackdrop />
      <DesktopTitleHeader />
      <Stage>
        <Card
          type={type}
          privateServer={privateServer}
          onTypeChange={setType}
          onServerChange={() => chooseServer(!privateServer)}
          onUserSelected={(account) => window.orvApp.isDesktopApp && chooseServer(isOnPrivateServer(account))}
        />
      </Stage>
    </Page>
  );
}
