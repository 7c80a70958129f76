import { styled } from "@mui/material/styles";
import { useState } from "react";
import { ProxySettingsDialog } from "../../account/ProxySettingsDialog.tsx";
import { useText } from "../../texts/useText.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { getWebSiteUrl } from "../../store/serverAddresses.ts";

const Footer = styled("div")(({ theme }) => ({
  marginTop: "auto",
  paddingTop: 16,
  color: theme.color.loginFooter,
  fontSize: 12,
  lineHeight: "18px",
  textAlign: "center",
  "& p": { margin: "8px 0 0", textWrap: "balance" },
  "& a": { color: "inherit", textUnderlineOffset: 2, "&:hover": { color: theme.color.primaryActive } },
}));

/** The foot of the login form: the proxy settings, and links to the web site's legal pages. */
export function LoginFooter({ privateServer }: { privateServer: boolean }) {
  const text = useText();
  const [proxyOpen, setProxyOpen] = useState(false);
  // Markup of our own message tables, whose links are paths of the web site.
  const notice = text(privateServer ? "login.aboutPrivateServer" : "login.remind").replaceAll(
    'href="/',
    `href="${getWebSiteUrl()}/`,
  );

  return (
    <Footer>
      {/* A page in a browser can't choose its proxy. */}
      {window.orvApp.isDesktopApp && (
        <>
          <TextButton onClick={() => setProxyOpen(true)}>{text("login.proxySettings")}</TextButton>
          <ProxySettingsDialog open={proxyOpen} onClose={() => setProxyOpen(false)} />
        </>
      )}
      {privateServer && <p>{text("login.privateAccount")}</p>}
      <p dangerouslySetInnerHTML={{ __html: notice }} />
    </Footer>
  );
}
