// What the gallery and the template editor do with a template. Each tells the user how it went.
import { Logger } from "../../../base/index.ts";
import { createEmptyDocWithTitle } from "../../../commons/index.ts";
import { DocEntity, type TemplateEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { createNote } from "../../store/notes/createNote.ts";
import type { ConfirmOptions } from "../../uikit/dialogs/ConfirmDialog.tsx";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

export const DELETE_QUESTION: ConfirmOptions = {
  titleId: "confirm.delete.template.title",
  contentId: "confirm.delete.template.content",
  confirmationId: "confirm.delete.template.ok",
  dangerousConfirm: true,
};

/** @returns Whether the server took it. */
export async function starTemplate(
  store: AppStore,
  { kbGuid, templateGuid, docGuid }: Pick<TemplateEntity, "kbGuid" | "templateGuid" | "docGuid">,
  star: boolean,
): Promise<boolean> {
  try {
    await store.requireUser().templateApi.starTemplate(kbGuid, templateGuid, star, docGuid);
  } catch (err) {
    Logger.error("starTemplate", { err });
    void toast.error(
      formatText(star ? "error.starTemplate" : "error.UnstarTemplate", { message: describeFailure(err) }),
    );
    return false;
  }
  void toast.success(formatText(star ? "template.starSuccess" : "template.unStarSuccess"));
  store.templates.refresh();
  return true;
}

export async function deleteTemplate(store: AppStore, templateGuid: string): Promise<void> {
  await store.requireUser().templateApi.deleteCustomizedTemplate(templateGuid);
  store.templates.refresh();
}

export function addEmptyTemplate(store: AppStore): Promise<TemplateEntity> {
  const { account, templateApi } = store.requireUser();
  return templateApi.addCustomizedTemplate({
    docGuid: null,
    kbGuid: account.kbGuid,
    title: formatText("common.template.untitled"),
    isTeam: false,
    bizGuid: null,
    templateData: JSON.stringify(createEmptyDocWithTitle()),
  });
}

/** Brings up the template editor. @param fromDocGuid The note whose gallery opens again afterwards. */
export function editTemplate(store: AppStore, template: TemplateEntity, fromDocGuid: string | undefined): void {
  const { account } = store.requireUser();
  const note = DocEntity.fromParam(account.userId, {
    kbGuid: account.kbGuid,
    docGuid: template.templateGuid,
    category: template.category || "",
    title: template.title,
    type: "collaboration/template",
    protected: 0,
  });
  store.templates.setSelectedTemplate(template);
  store.templates.setEditingTemplateNote({ note, fromDocGuid });
}

/** In the current knowledge base. */
export function createNoteFromTemplate(store: AppStore, template: TemplateEntity): void {
  const { kb } = store.requireKb();
  // The server would write the template's text in the clear, into a kind of note that such a group cannot hold.
  if (kb.isEncrypt) return void toast.error(formatText("template.use.error.encrypted"));
  if (!kb.canCreate) return void toast.error(formatText("error.noPermission"));
  const creation = createNote(store, "collaboration", formatText("common.untitled"), undefined, undefined, template);
  toastOnError(creation.then(store.templates.refresh), "template.use.error.network");
}
