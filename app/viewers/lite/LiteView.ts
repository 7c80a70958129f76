import { isLiteNote, markdownToHtml } from "../../../base/index.ts";
import type { Editor } from "../../../brindle/index.ts";
import type { DocData } from "../../../commons/index.ts";
import { getResourcesFromMarkdown, isValidLiteMarkdownHtml } from "../../store/notes/liteMarkdown.ts";
import { getNoteViewUrl } from "../../store/notes/resourceUrls.ts";
import { closeCancelUpgradeSnackbar } from "../../store/notes/upgradeSnackbar.ts";
import { BodyKeeper, type PageToShow } from "../body/BodyKeeper.ts";
import type { NoteBody } from "../body/saveBody.ts";
import { CollabView } from "../editor/CollabView.ts";
import { keepPlaceholders } from "./keepPlaceholders.ts";
import type { MarkdownSource } from "./MarkdownSource.ts";
import { readLiteNote } from "./readLiteNote.ts";

/** The view of a note in the block editor, for a document that no service holds: it is the note's Markdown. */
export class LiteView extends CollabView {
  readonly body = new BodyKeeper(this.store, this.props.note, this);
  /** What the next editor starts with. */
  doc: DocData | undefined;
  private source: MarkdownSource | undefined;
  /** As `source` writes what is stored, so that a note that was only opened counts as unchanged. */
  private savedMarkdown: string | undefined;
  private isTouched = false;

  /** Shows the stored Markdown, and what is typed into it. @returns Whether there is a document. */
  async load(): Promise<boolean> {
    await this.body.loadIfChanged((next) => this.show(next));
    return this.doc !== undefined;
  }

  private async show({ html, isStored }: PageToShow): Promise<void> {
    // Going back to the page from before the upgrade would now take away what others have written.
    if (this.doc) closeCancelUpgradeSnackbar(this.props.note);
    if (!isValidLiteMarkdownHtml(html)) return this.handOverToLegacyView();
    const shown = this.currentDoc();
    this.source = readLiteNote(html, this.props.note.title, shown);
    this.doc = shown ? keepPlaceholders(this.source.doc, shown) : this.source.doc;
    this.savedMarkdown = isStored ? this.source.write(this.doc) : undefined;
    this.isTouched = !isStored;
    if (!isStored) this.body.noteChange();
    this.loadedEditor?.takeInLocalData(this.doc);
    this.reportText();
  }

  /** @returns False when storing fails. */
  save(): Promise<boolean> {
    const markdown = this.writeIfChanged();
    this.isTouched = false;
    if (markdown === undefined) return this.body.save();
    this.savedMarkdown = markdown;
    // Going back to the page from before the upgrade would now throw this edit away.
    closeCancelUpgradeSnackbar(this.props.note);
    return this.body.save(this.toBody(markdown));
  }

  override handleTitle(title: string): void {
    super.handleTitle(title.endsWith(".md") ? title : `${title}.md`);
  }

  override handleStatus(_editor: Editor, dirty: boolean): void {
    if (!dirty) return;
    this.isTouched = true;
    this.body.noteChange();
    this.reportText();
  }

  override mayClose(): Promise<boolean> {
    return this.save();
  }

  protected override handleLastEdits(editor: Editor): void {
    if (editor.loaded) this.doc = editor.data();
    void this.save();
  }

  private currentDoc(): DocData | undefined {
    return this.loadedEditor?.data() ?? this.doc;
  }

  private writeIfChanged(): string | undefined {
    const doc = this.currentDoc();
    if (!this.isTouched || !doc || this.props.isExtra) return undefined;
    const markdown = this.source?.write(doc);
    return markdown === this.savedMarkdown ? undefined : markdown;
  }

  readUnsaved(): NoteBody | undefined {
    const markdown = this.writeIfChanged();
    return markdown === undefined ? undefined : this.toBody(markdown);
  }

  private toBody(written: string): NoteBody {
    const { kbGuid, docGuid } = this.props.note;
    const doc = this.currentDoc();
    // A picture that was pasted by its address.
    const markdown = written.replaceAll(getNoteViewUrl(kbGuid, docGuid), "");
    return {
      html: markdownToHtml(markdown),
      text: (doc && this.source?.textOf(doc)) ?? "",
      resourceNames: getResourcesFromMarkdown(markdown).map(({ name }) => name),
    };
  }

  /** The page holds something else than Markdown. */
  private async handOverToLegacyView(): Promise<void> {
    const { docApi } = this.body;
    const stored = await docApi.getDoc(this.props.note.docGuid);
    // The record is ahead of this view when an upgrade has just been cancelled.
    const note = isLiteNote(stored.type) ? await docApi.updateDocInfo(stored.docGuid, { type: "markdown" }) : stored;
    this.store.noteList.updateNote(note);
  }
}
