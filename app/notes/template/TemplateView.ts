import type { SnackbarKey } from "notistack";
import { Logger } from "../../../base/index.ts";
import type { Editor, LocalDataUpdate } from "../../../brindle/index.ts";
import { showTemplatesSettings } from "../../store/eventBus.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { Tips } from "../../uikit/feedback/Tips.tsx";
import { closeSnackbar } from "../../uikit/notices/bus.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { CollabView } from "../../viewers/editor/CollabView.ts";

const SYNC_PATIENCE_MS = 3000;

/** A template in the block editor. Its document is shared like a note's, but it has no note record to keep in step. */
export class TemplateView extends CollabView {
  private title = this.props.note.title;
  private synced = true;
  private syncCheck: number | undefined;
  private networkTip: Promise<SnackbarKey> | undefined;

  override get startsEditing(): boolean {
    return true;
  }

  /** Whether the server has everything that was written here. */
  get isUploaded(): boolean {
    return this.synced && !this.editor?.isUploading();
  }

  override handleLoad(editor: Editor): void {
    super.handleLoad(editor);
    this.setReadOnly(false);
  }

  override handleTitle(title: string): void {
    this.title = title;
  }

  override handleStatus(): void {}

  /** Every key is unconfirmed for a moment, so only a wait that lasts is worth a warning. */
  handleStored({ ver, syncVer }: LocalDataUpdate): void {
    this.synced = ver === syncVer;
    if (this.synced) return this.stopWarning();
    this.syncCheck ??= window.setTimeout(() => {
      this.networkTip = Tips.error(formatText("error.template.network"), { autoClose: false, showCloseButton: true });
    }, SYNC_PATIENCE_MS);
  }

  stopWarning(): void {
    clearTimeout(this.syncCheck);
    void this.networkTip?.then(closeSnackbar);
    this.syncCheck = this.networkTip = undefined;
  }

  /** Gives the template's record its title. */
  async save(): Promise<void> {
    const { store, props } = this;
    const title = this.title || formatText("common.template.untitled");
    try {
      const changes = { templateGuid: props.note.docGuid, title, isPublish: true, isTeam: false };
      await store.requireUser().templateApi.updateCustomizedTemplate(changes);
      void toast.success(formatText("success.updateTemplate"));
      store.templates.refresh();
    } catch (err) {
      Logger.error("update template", { err });
      void toast.error(formatText("error.updateTemplate"));
    }
  }

  /** Back to the gallery from which the editing began. */
  quit(fromDocGuid: string | undefined): void {
    this.store.templates.setEditingTemplateNote(null);
    showTemplatesSettings(fromDocGuid);
  }

  protected override handleLastEdits(): void {
    const { note } = this.props;
    const { user, kbs } = this.store;
    const kb = this.synced ? undefined : kbs?.getKb(note.kbGuid);
    if (user && kb) logFailure(new OfflineDocs(user).upload(kb.kbServer, note), "syncOfflineDoc");
  }
}
