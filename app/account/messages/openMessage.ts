import { Logger } from "../../../base/index.ts";
import { MessageType, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { curLangToI18n } from "../../texts/language.ts";
import { showNote } from "../../editorext/links/openWikiLink.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { processMessageNote } from "../../store/notes/processMessageNote.ts";
import { buildUrlFromEndpointsWithToken } from "../../store/serverPageUrls.ts";
import type { ShownMessage } from "../../store/slices/MessagesSlice.ts";
import type { ConfirmDialogControl } from "../../uikit/dialogs/useConfirmDialog.ts";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { messageLink } from "./messageLink.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

/** Marks a mention that carries a link. */
const LINK_MENTION_CODE = 2100;
const NO_SUCH_KB = 400;

/** Marks the message read and shows what it is about: a note, a page of the server, or a request to decide. */
export function openMessage(store: AppStore, message: ShownMessage, title: string, dialog: ConfirmDialogControl): void {
  if (!message.readStatus) logFailure(store.requireUser().messageApi.markAsRead(message.id), "markAsRead");
  show(store, message, title, dialog).catch((err: unknown) => {
    Logger.error("Failed to open a message", { err });
    const id = err instanceof OrvSdkError && err.code === NO_SUCH_KB ? "error.errorNoKs" : "error.openMessage";
    void toast.error(formatText(id, { message: describeFailure(err) }));
  });
}

async function show(store: AppStore, message: ShownMessage, title: string, dialog: ConfirmDialogControl) {
  const { type, noteData, kbGuid = "", senderId } = message;
  const user = store.requireUser();
  const key = String(message.id);

  if (type === MessageType.SYSTEM || noteData.code === LINK_MENTION_CODE) {
    if (typeof noteData.link !== "string" || !noteData.link) return;
    const url = await messageLink(noteData.link, user.account, () => user.userApi.getTempToken());
    await store.tabs.openLink({ url, title: message.title, key });
  } else if (type === MessageType.USER_APPLY && noteData.permission) {
    await askAboutNoteRequest(store, message, dialog);
  } else if (type === MessageType.USER_APPLY || type === MessageType.ADMIN_PROCESS) {
    const url = await buildUrlFromEndpointsWithToken(`message_${type}`, { kb_guid: kbGuid, sender_id: senderId });
    await store.tabs.openLink({ url: `${url}&l=${curLangToI18n()}`, title, key });
  } else if (kbGuid && message.docGuid) {
    const kb = store.kbs?.getKb(kbGuid) && (await user.kbApi.getKb(kbGuid));
    if (!kb) return void toast.error(formatText("error.errorNoKs"));
    const note = await user.getKbService(kb).docApi.getDoc(message.docGuid, "default");
    const blockId = typeof noteData.blockId === "string" ? noteData.blockId : "";
    await showNote(store, note, blockId, () => store.tabs.openNote(note));
  }
}

async function askAboutNoteRequest(store: AppStore, message: ShownMessage, dialog: ConfirmDialogControl) {
  const { id, kbGuid = "", docGuid = "", senderId, senderGuid } = message;
  const user = store.requireUser();
  const title = formatText("note.apply.title", { title: message.title });
  // Another device may have answered since the last sync.
  const { applyRet, permission } = processMessageNote(await user.messageApi.getMessage(id));
  if (applyRet) {
    const contentId = applyRet === "member_apply_reject" ? "message.rejected" : "message.agreed";
    return dialog.show({ title, contentId, hiddenCancelButton: true, onConfirmation: dialog.close });
  }

  const kb = await user.kbApi.getKb(kbGuid);
  OrvSdkError.assert(kb && docGuid && (permission === "r" || permission === "w"), "the request names no note");
  const { shareApi } = user.getKbService(kb);
  const agree = async () => {
    const member = (await shareApi.getMembers(docGuid)).find(({ memberGuid }) => memberGuid === senderGuid);
    if (!member) await shareApi.createMembers(docGuid, permission, [senderId], id);
    else if (member.permission !== permission) await shareApi.updateMembers(docGuid, [senderId], permission, id);
  };
  const decide = (decision: Promise<void>) => {
    dialog.setLoading(true);
    toastOnError(decision.then(dialog.close).finally(() => dialog.setLoading(false)));
  };
  dialog.show({
    title,
    content: message.body,
    confirmationId: "button.agree",
    cancellationId: "button.reject",
    onConfirmation: () => decide(agree()),
    onCancellation: () => decide(shareApi.rejectMembers(docGuid, [senderId], id)),
  });
}
