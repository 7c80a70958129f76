import { styled } from "@mui/material/styles";
import type { AccountEntity } from "../../../sdk/index.ts";
import { getDefaultAsServerUrl } from "../../store/serverAddresses.ts";
import { hostClient } from "./checkClient.ts";
import { VerifyView } from "./VerifyView.tsx";

const Page = styled("main")(({ theme }) => ({
  display: "flex",
  height: "100%",
  overflow: "auto",
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.loginForm,
}));

const View = styled(VerifyView)(({ theme }) => ({
  boxSizing: "border-box",
  width: theme.isMobile ? "100%" : "min(500px, 100%)",
  margin: "auto",
  padding: 24,
}));

function reportToHost(account: AccountEntity, deviceId: string): void {
  hostClient().utils.secureLoginSucceed(JSON.stringify({ account: account.toPlain(), deviceId }));
}

/** The device verification alone, for another client program that takes the result. */
export function SecureLoginPage() {
  const query = new URLSearchParams(location.search);
  const param = (name: string) => query.get(name) ?? "";
  return (
    <Page>
      <View
        data={{
          userGuid: param("userGuid"),
          userFuzzyEmail: param("email"),
          userFuzzyMobile: param("mobile"),
          password: "",
        }}
        serverUrl={getDefaultAsServerUrl()}
        withCloseButton={false}
        deviceName={param("deviceName")}
        deviceType={param("deviceType")}
        deviceId={param("deviceId")}
        onSuccess={reportToHost}
      />
    </Page>
  );
}
