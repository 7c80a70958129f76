import { useEffect, useState } from "react";
import { type DocEntity, Extern, type KbServices, OrvSdkError, type ShareEntity } from "../../../sdk/index.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { useRequest } from "../../uikit/notices/useRequest.ts";

/** A collaborative note always has its link, and a flag that opens it. Any other note is public while it has a link. */
interface PublicShare {
  isPublic: boolean;
  url: string;
  shareId?: string;
}

function ofLink(link?: ShareEntity): PublicShare {
  return { isPublic: !!link?.shareUrl, url: link?.shareUrl ?? "", shareId: link?.shareId };
}

async function readShare(kb: KbServices, docGuid: string, isCoEdit: boolean): Promise<PublicShare> {
  if (!isCoEdit) return ofLink(await kb.shareApi.oldShareGet(docGuid));
  return { isPublic: (await kb.docApi.getDoc(docGuid)).public, url: kb.docApi.getDocShareUrl(docGuid) };
}

async function switchShare(kb: KbServices, note: DocEntity, share: PublicShare): Promise<PublicShare> {
  const { docGuid } = note;
  if (isCoEditNote(note.type)) {
    try {
      await kb.docApi.switchPublic(docGuid);
    } catch (error) {
      if (!(error instanceof OrvSdkError) || error.extern !== Extern.AccountNotVerified) throw error;
      void toast.error(formatText("error.mobileNotVerified"));
    }
    return readShare(kb, docGuid, true);
  }
  if (share.shareId) return kb.shareApi.oldShareDel(share.shareId).then(() => ofLink());
  // A tab keeps its record when the protection changes.
  const stored = await kb.docApi.getDoc(docGuid);
  if (!stored.protected) return ofLink(await kb.shareApi.oldShareCreateOrUpdate(docGuid));
  void toast.error(formatText("error.encryptedNoteNoPublicShare"));
  return share;
}

/** Whether the page's note is open to everybody who has its link. `share` is nothing while that isn't known. */
export function usePublicShare() {
  const note = useCurrentNote();
  const kb = useNoteKbServices();
  const { run } = useRequest();
  const [share, setShare] = useState<PublicShare>();
  const [hasFailed, setFailed] = useState(false);
  const { docGuid } = note;
  const isCoEdit = isCoEditNote(note.type);

  useEffect(() => {
    const reading = readShare(kb, docGuid, isCoEdit).then(setShare);
    reading.catch(() => setFailed(true));
    logFailure(reading, "Failed to read how the note is shared");
  }, [kb, docGuid, isCoEdit]);

  const toggle = () => share && run(() => switchShare(kb, note, share).then(setShare), "error.switchNotePublicShare");
  return { share, hasFailed, toggle };
}
