import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import { X } from "lucide-react";
import type { CreateDocParams, DocEntity, KbEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { formatText } from "../../texts/intl.ts";
import { closeSnackbar, showSnackbar } from "../../uikit/notices/bus.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";

const PERSONAL_FOLDER = "/My Notes/";

/**
 * The knowledge base that the text was written in, if the user may still create notes there, else the personal one. That
 * right may have gone together with the one to write in the note, since the last sync.
 */
async function findHome(store: AppStore, kbGuid: string): Promise<KbEntity | undefined> {
  const isCurrent =
    kbGuid !== store.personalKbGuid &&
    (await store.fetchKbList().then(
      () => true,
      () => false,
    ));
  const kb = isCurrent ? store.kbs?.getKb(kbGuid) : undefined;
  return kb?.canCreate ? kb : store.kbs?.personalKb;
}

/**
 * Makes a note of the user's own from text that the note `from` won't take, and says so.
 * @param create Stores the note, whose text is the caller's business.
 */
export async function keepAsOwnNote(
  store: AppStore,
  from: Pick<DocEntity, "kbGuid"> & { title: string },
  create: (fields: CreateDocParams) => Promise<DocEntity>,
): Promise<DocEntity> {
  const kb = (await findHome(store, from.kbGuid)) ?? getNoteKbServices(store, from).kb;
  const name = extractNoteTitle(from.title);
  const original = name || formatText("common.untitled");
  const note = await create({
    kbGuid: kb.kbGuid,
    // The ending of a Markdown note's title stays at its end.
    title: formatText("note.unsentText", { title: original }) + from.title.slice(name.length),
    category: kb.personal ? PERSONAL_FOLDER : `/${store.requireUser().account.userId}/`,
    tags: "",
  });
  announceUnsentText(store, note, formatText("message.textSetAside", { title: original }));
  return note;
}

/**
 * It stays until it is answered: somebody who is away must not miss it.
 * @param note That the notice opens.
 */
export function announceUnsentText(store: AppStore, note: DocEntity, message: string): void {
  const key = `unsentText_${note.docGuid}`;
  const close = () => closeSnackbar(key);
  const open = () => {
    close();
    store.tabs.openNote(note, { openInNewTab: true });
  };
  void showSnackbar(message, {
    key,
    persist: true,
    anchorOrigin: { vertical: "bottom", horizontal: "center" },
    action: (
      <>
        <Button color="inherit" size="small" onClick={open}>
          {formatText("button.openNote")}
        </Button>
        <IconButton color="inherit" size="small" aria-label={formatText("dialog.close")} onClick={close}>
          <X size={16} />
        </IconButton>
      </>
    ),
  });
}
