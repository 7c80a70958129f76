import { action, makeObservable, observable, reaction } from "mobx";
import { delay, type Disposer, Logger, Owner } from "../../../base/index.ts";
import type { EditorCallbacks, EditorOptions } from "../../../brindle/index.ts";
import { docData2TextWithoutTitle, isEmptyDocForAddingTemplate } from "../../../commons/index.ts";
import type { TemplateEntity } from "../../../sdk/index.ts";
import { addShowTemplatesListener } from "../../store/eventBus.ts";
import { updateNoteStatus, updateNoteTextAbstract } from "./noteUpdates.ts";
import { formatText } from "../../texts/intl.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { CollabView } from "./CollabView.ts";

/** For a server that answers: on a busy machine a new note takes many seconds to get there. */
const PATIENCE_MS = 60_000;

/** The templates that a note offers while it is empty, and how it is filled from one. */
export class NoteTemplates {
  isDialogOpen = false;
  private isApplying = false;

  readonly callbacks: EditorCallbacks = {
    onChooseTemplate: () => this.setDialogOpen(true),
    onApplyTemplate: async (_editor, { docId }) => {
      const template = this.view.store.templates.kbTemplates.find(({ templateGuid }) => templateGuid === docId);
      if (template) await this.apply(template);
      else Logger.error("no matched templates");
    },
  };

  constructor(private readonly view: CollabView) {
    makeObservable(this, { isDialogOpen: observable, setDialogOpen: action });
  }

  /** Observable. */
  get docTemplates(): EditorOptions["docTemplates"] {
    const { templates, display } = this.view.store;
    if (templates.currentDocTemplates.length === 0) return undefined;
    return {
      templates: templates.currentDocTemplates,
      hideTemplates: display.hideTemplates,
      hideWhenReadOnly: true,
      showTemplateTitleAttr: true,
      showTemplateOperator: () => ({ showChooseTemplate: true, showCreateTemplate: false }),
    };
  }

  setDialogOpen(open: boolean): void {
    this.isDialogOpen = open;
  }

  connect(): Disposer {
    const { store, props } = this.view;
    const owner = new Owner();
    // Only an empty note offers them.
    if (!props.note.abstractText && store.templates.kbTemplates.length === 0) store.templates.refresh();
    owner.own(
      reaction(
        () => this.docTemplates,
        (options) => this.view.editor?.setDocTemplates(options),
      ),
    );
    owner.own(
      addShowTemplatesListener((guid) => guid === props.note.docGuid && !props.isExtra && this.setDialogOpen(true)),
    );
    return () => owner.dispose();
  }

  /** The server writes the template over the note, so this needs a network. */
  async apply(template: TemplateEntity): Promise<void> {
    if (this.isApplying) return;
    const { view } = this;
    const { onLoadingChanged } = view.props;
    this.isApplying = true;
    onLoadingChanged?.(true);
    try {
      await this.fill(template);
      view.store.templates.refresh();
    } catch (err) {
      Logger.error("apply template", { err });
      void toast.error(formatText("template.use.error.network"));
    } finally {
      this.isApplying = false;
      onLoadingChanged?.(false);
    }
  }

  private async fill(template: TemplateEntity): Promise<void> {
    const { view } = this;
    const { note } = view.props;
    const { docApi } = getNoteKbServices(view.store, note);
    // Tells at once when the server can't be reached.
    await docApi.getEditorToken(note.docGuid);
    if ((await view.loadedEditor?.doc?.whenConfirmed(PATIENCE_MS)) === false)
      throw new Error("the note has not reached the server");
    // Somebody may have begun to write meanwhile.
    const editor = view.loadedEditor;
    if (!editor?.doc || !isEmptyDocForAddingTemplate(editor.data())) return;
    // Whoever has named the note keeps that name.
    const typedTitle = editor.titleFromEditor().trim() || undefined;
    // Keys that are typed until the template is here would be replaced with the old text.
    editor.setReadOnly(true);
    try {
      const { doc } = editor;
      const change = new Promise<void>((resolve) => {
        doc.onCreate(resolve);
        doc.onOp(() => resolve());
      });
      await docApi.createTemplateDoc(note.kbGuid, template, note, typedTitle);
      await Promise.race([change, delay(PATIENCE_MS)]);
      editor.undoState.reset();
      view.handleTitle(typedTitle ?? template.title);
      const filled = editor.data();
      updateNoteTextAbstract(note, () => docData2TextWithoutTitle(filled));
      // As after typing, the record goes up, or the lists of other devices would miss the new text.
      updateNoteStatus(note, "localDataModified");
      updateNoteStatus(note, "normal");
    } finally {
      editor.setReadOnly(!view.mayEdit);
      view.beginWriting();
    }
  }
}
