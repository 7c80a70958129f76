import type { KbEntity } from "../../../sdk/index.ts";
import { curLangToI18n } from "../../texts/language.ts";
import { useText } from "../../texts/useText.ts";
import { buildUrlWithoutToken } from "../../store/serverPageUrls.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { WebPageDialog } from "../../uikit/dialogs/WebPageDialog.tsx";

interface DeletedAttachmentsDialogProps {
  open: boolean;
  onClose: () => void;
  kb: KbEntity;
}

/** The trash of attachments, which is a page of the account server. */
export function DeletedAttachmentsDialog({ open, onClose, kb: { kbGuid } }: DeletedAttachmentsDialogProps) {
  const store = useAppStore();
  const text = useText();
  const frameKey = `deleted_attachments_${kbGuid}`;

  const getUrl = async () => {
    const tokenId = await store.requireUser().userApi.getTempToken();
    const params = { kbGuid, tokenId, l: curLangToI18n().toLowerCase().replace("en-us", "en") };
    return buildUrlWithoutToken("recycle_bin_attachment", params, { frameKey, origin: location.origin });
  };

  return (
    <WebPageDialog
      open={open}
      onClose={onClose}
      frameKey={frameKey}
      title={text("trash.deletedAttachments")}
      onGetUrl={getUrl}
    />
  );
}
