import { MobilePage } from "../../uikit/controls/MobilePage.tsx";
import { AccountSettings } from "./AccountSettings.tsx";

/** The account section as a page of the phone layout. */
export function MobileAccountSetting({ open, onClose }: { open: boolean; onClose: () => void }) {
  return (
    <MobilePage titleId="setting.account" open={open} onClose={onClose}>
      <div style={{ padding: "0 16px" }}>
        <AccountSettings />
      </div>
    </MobilePage>
  );
}
