import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { Bird, MessagesSquare, Radio } from "lucide-react";
import { useEffect, useState } from "react";
import { Logger } from "../../../base/index.ts";
import { curLang } from "../../texts/language.ts";
import { useText } from "../../texts/useText.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { getWebSiteUrl } from "../../store/serverAddresses.ts";
import { logInOutsideAccount, type OutsideAccount } from "./signIn.ts";
import { SocialLoginDialog } from "./SocialLoginDialog.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

declare global {
  interface Window {
    /** The desktop shell calls it when its sign-in window has an answer. */
    onAuthSuccess?: (account: OutsideAccount) => Promise<"ok">;
  }
}

/** A provider without a frame size signs in in a window of the desktop shell. */
const providers = [
  {
    kind: "weixin",
    labelId: "label.WeChat",
    Icon: MessagesSquare,
    color: "#1FAF5A",
    frame: { width: "300px", height: "390px" },
  },
  { kind: "weibo", labelId: "label.WeiBo", Icon: Radio, color: "#EE5A47", frame: { width: "720px", height: "350px" } },
  { kind: "qq", labelId: "label.QQ", Icon: Bird, color: "#3D9BF0", frame: undefined },
] as const;

type Provider = (typeof providers)[number];

const siteLanguages = { en: "en", cn: "zh-cn", tw: "" };

function signInUrl(kind: string, origin: string): string {
  const query = `client_type=OrvEditorClient&l=${siteLanguages[curLang()]}&st=${kind}&post_message=1&post_origin=${origin}`;
  return `${getWebSiteUrl()}/login/thirdparty?${query}`;
}

const Rule = styled("div")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  gap: 12,
  marginTop: 24,
  color: theme.color.infoText,
  fontSize: 12,
  "&::before, &::after": { content: '""', flex: 1, borderTop: `1px solid ${theme.borderColor.settingDivider}` },
}));

const Row = styled("div")(({ theme }) => ({
  display: "flex",
  justifyContent: "center",
  gap: 20,
  marginTop: 16,
  "& button": { width: 40, height: 40, borderRadius: "50%", backgroundColor: theme.backgroundColor.snsIcon },
}));

/** The buttons that sign in with an account of another service. */
export function OutsideAccounts({ busy, onBusyChange }: { busy: boolean; onBusyChange: (busy: boolean) => void }) {
  const text = useText();
  const [framed, setFramed] = useState<Provider>();
  useEffect(
    () => () => {
      delete window.onAuthSuccess;
    },
    [],
  );

  const logIn = async (account: OutsideAccount, logMessage: string) => {
    onBusyChange(true);
    try {
      await logInOutsideAccount(account);
    } catch (err) {
      Logger.error(logMessage, { err });
      void toast.error(describeFailure(err));
    } finally {
      onBusyChange(false);
    }
  };

  const start = (provider: Provider) => {
    if (provider.frame) {
      setFramed(provider);
      return;
    }
    window.onAuthSuccess = async (account) => {
      await logIn(account, `Apple or QQ login failed, platform: ${provider.kind}`);
      return "ok";
    };
    window.orvApp.windowManager.gotoThirdpartyAuth(signInUrl(provider.kind, getWebSiteUrl()), {
      successCallback: "onAuthSuccess",
    });
  };

  return (
    <>
      <Rule>{text("login.otherAccounts")}</Rule>
      <Row>
        {providers.map((provider) => (
          <StyledTooltip key={provider.kind} title={text(provider.labelId)}>
            <IconButton onClick={busy ? undefined : () => start(provider)}>
              <provider.Icon size={20} color={provider.color} />
            </IconButton>
          </StyledTooltip>
        ))}
      </Row>
      {framed && (
        <SocialLoginDialog
          open
          url={signInUrl(framed.kind, location.origin)}
          {...framed.frame}
          onClose={() => setFramed(undefined)}
          onSuccess={(account) => void logIn(account, "social login failed")}
        />
      )}
    </>
  );
}
