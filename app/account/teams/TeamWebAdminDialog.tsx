import { useRef } from "react";
import type { BizEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { buildUrlWithToken } from "../../store/serverPageUrls.ts";
import { WebPageDialog } from "../../uikit/dialogs/WebPageDialog.tsx";

interface TeamWebAdminDialogProps {
  open: boolean;
  onClose: () => void;
  biz: BizEntity;
  /** The section of the page to begin with. */
  tab?: string;
}

/** A team's administration as a page of the account server, for a server that has one. */
export function TeamWebAdminDialog({ biz, tab = "", ...dialog }: TeamWebAdminDialogProps) {
  const text = useText();
  const url = useRef<string>(undefined);
  const getUrl = async () => (url.current ??= await buildUrlWithToken("manage_biz", {}, { biz: biz.bizGuid, tab }));
  return <WebPageDialog {...dialog} title={text("dialog.manage.team.title")} onGetUrl={getUrl} />;
}
