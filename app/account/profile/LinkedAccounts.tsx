import { useCallback, useEffect, useState } from "react";
import { z } from "zod";
import type { UserApi } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { SettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { Refusal, toastFailure } from "../../uikit/notices/failures.ts";
import { LinkButton, SettingGroup, SettingLine } from "../settings/settingControls.tsx";
import { bindInWindow, BindSnsDialog } from "./BindSnsDialog.tsx";
import { aliasOf, OUTSIDE_SERVICES, type OutsideService } from "./outsideServices.ts";

const snsInfo = z.object({ snsStatus: z.record(z.string(), z.unknown()) });

/** The accounts of other services with which the user can sign in. */
export function LinkedAccounts({ userApi }: { userApi: UserApi }) {
  const text = useText();
  const [status, setStatus] = useState<Record<string, unknown>>({});
  const [reading, setReading] = useState(true);
  const [framed, setFramed] = useState<OutsideService>();

  const read = useCallback(() => {
    void userApi
      .getSnsInfo()
      .then((info) => setStatus((before) => snsInfo.safeParse(info).data?.snsStatus ?? before))
      .catch((failure: unknown) => toastFailure(failure, "setting.errorGetSnsInfo"))
      .finally(() => setReading(false));
  }, [userApi]);
  useEffect(read, [read]);

  const afterChange = (changed: boolean) => {
    setFramed(undefined);
    if (!changed) return;
    setReading(true);
    read();
  };

  const bind = (service: OutsideService) =>
    service.frame ? setFramed(service) : bindInWindow(userApi, service, afterChange);

  const unbind = async ({ snsType }: OutsideService) => {
    try {
      await userApi.unBoundSns(snsType);
      void toast.success(text("setting.succeedUnboundSns"));
      afterChange(true);
    } catch (failure) {
      const known = { [Refusal.OnlySignInMethod]: "setting.errorUnboundSnsWithoutEmail" } as const;
      toastFailure(failure, "setting.errorUnboundSns", known);
    }
  };

  const lineOf = (service: OutsideService) => {
    const alias = aliasOf(service, status);
    // This one is linked from the other side.
    if (service.snsType === "wps" && !alias) return null;
    const label = text(`label.${service.name}`);
    return (
      <SettingLine key={service.snsType} role="group" aria-label={label} style={{ minHeight: 28 }}>
        <service.Icon size={18} strokeWidth={1.75} />
        <span className="label" style={{ width: 120 }}>
          {label}
        </span>
        {reading ? (
          <Loading size={16} />
        ) : (
          <>
            {alias && `${text("setting.thirdAccountBounded")} @${alias}`}
            <LinkButton onClick={() => (alias ? void unbind(service) : bind(service))}>
              {text(alias ? "setting.unBound" : "setting.bound")}
            </LinkButton>
          </>
        )}
      </SettingLine>
    );
  };

  return (
    <SettingGroup titleId="setting.thirdAccounts">
      <SettingInfo id="setting.thirdAccountInfo" />
      {OUTSIDE_SERVICES.map(lineOf)}
      {framed && <BindSnsDialog userApi={userApi} service={framed} onClose={afterChange} />}
    </SettingGroup>
  );
}
