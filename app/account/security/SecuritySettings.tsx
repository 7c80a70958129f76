import { observer } from "mobx-react-lite";
import { useCallback, useEffect, useState } from "react";
import type { AccountEntity, CertEntity, UserServices } from "../../../sdk/index.ts";
import { getDefaultAsServerUrl } from "../../store/serverAddresses.ts";
import { useText } from "../../texts/useText.ts";
import { availableCert } from "../../tools/encryption/noteProtection.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { SettingButton, SettingInfo, SettingText } from "../../uikit/dialogs/settingKit.tsx";
import { AppLockGroup } from "../appLock/AppLockGroup.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { useFreshUser } from "../profile/useFreshUser.ts";
import { SettingGroup, SettingLine } from "../settings/settingControls.tsx";
import { CreateCertDialog } from "../../tools/encryption/CreateCertDialog.tsx";
import { ModifyCertPasswordDialog } from "./ModifyCertPasswordDialog.tsx";
import { SecondFactorGroup } from "./SecondFactorGroup.tsx";

/** A private server may know nothing of two-step verification. */
function offersSecondFactor(account: AccountEntity): boolean {
  return account.isOrvServer || account.serverUrl.toLowerCase() === getDefaultAsServerUrl().toLowerCase();
}

function CertificateGroup({ user }: { user: UserServices }) {
  const text = useText();
  /** Nothing while it is being read. */
  const [found, setFound] = useState<{ cert?: CertEntity; failure?: string }>();
  const [dialogOpen, setDialogOpen] = useState(false);
  const usable = availableCert(found?.cert);

  const read = useCallback(() => {
    user
      .getPersonalKbService()
      .then(({ certApi }) => certApi.getCert())
      .then(
        (cert) => setFound({ cert }),
        (failure: unknown) => setFound({ failure: describeFailure(failure) }),
      );
  }, [user]);
  useEffect(read, [read]);

  const closeDialog = () => {
    setDialogOpen(false);
    read();
  };

  return (
    <SettingGroup titleId="setting.encryptionPersonalNote">
      <SettingInfo id="setting.encryptionContent" />
      <SettingLine>
        {!found && <Loading size={20} />}
        {found?.failure && <SettingText content={`${text("error.certNotFound")}: ${found.failure}`} />}
        {found && !found.failure && (
          <>
            <SettingText id={usable ? "setting.certHasInit" : "setting.encryptionCertificate"} />
            <SettingButton
              id={usable ? "setting.modifyCertPassword" : "setting.init"}
              onClick={() => setDialogOpen(true)}
            />
          </>
        )}
      </SettingLine>
      <CreateCertDialog open={dialogOpen && !usable} onClose={closeDialog} />
      {dialogOpen && usable && <ModifyCertPasswordDialog storedHint={found?.cert?.hint ?? ""} onClose={closeDialog} />}
    </SettingGroup>
  );
}

export const SecuritySettings = observer(function SecuritySettings() {
  const user = useFreshUser();
  if (!user) return null;
  return (
    <>
      <CertificateGroup user={user} />
      {window.orvApp.isDesktopApp && <AppLockGroup user={user} />}
      {offersSecondFactor(user.account) && <SecondFactorGroup user={user} />}
    </>
  );
});
