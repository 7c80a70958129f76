import { without, xor } from "es-toolkit";
import { expect, vi } from "vitest";
import { getMarkdownFromHtml, isLiteNote, markdownToHtml } from "../../../base/index.ts";
import type { AttachmentEntity, DocEntity, FolderEntity, KbServices, TagEntity } from "../../../sdk/index.ts";
import { bytesOf, openBytes } from "../../../sdk/testing/notes.ts";
import { UNSENDABLE } from "./FaultyLine.ts";
import type { Judge, Unit, Value } from "./Judge.ts";
import type { Random } from "./Random.ts";
import { localFavorites, localFolders, localRows, RECORD_FIELDS, type RecordField, unit } from "./snapshots.ts";
import type { WalkDevice } from "./WalkDevice.ts";

export const CERT_PASSWORD = "certificate password";

/** Guids are random, so objects are picked in the order of the number in their names: that a seed repeats. */
function byName<Item>(items: Item[], nameOf: (item: Item) => string): Item[] {
  return items.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b)));
}

/**
 * What a user does in one knowledge base through the pages' API, each step told to the judge. Every new text is unique.
 * A page begins with a picture, whose bytes are its name, and an attachment holds its own name.
 */
export class Edits {
  /** Always takes the newest note, tag or attachment, so that several edits meet in one object. */
  focused = false;
  private readonly kbGuid: string;

  /** @param attachmentsOf The attachments that each note has ever had, on any device. */
  constructor(
    private readonly device: WalkDevice,
    private readonly kb: KbServices,
    private readonly judge: Judge,
    private readonly random: Random,
    private readonly attachmentsOf: (docGuid: string) => Set<string>,
  ) {
    this.kbGuid = kb.kb.kbGuid;
  }

  async createNote(): Promise<void> {
    const name = this.newName("picture");
    const type = this.random.pick(["", "lite/markdown"]) ?? "";
    const html = writePage(type, [pictureLine(name)]);
    const category = (await this.pickFolder())?.location ?? "/My Notes/";
    const fields = { kbGuid: this.kbGuid, title: this.newName("note"), category, type, tags: "" };
    const note = await this.kb.docApi.createDoc({ ...fields, html, resources: [{ name, buffer: bytesOf(name) }] });
    this.recordChanged(note, RECORD_FIELDS);
    this.noteSaved(note, html);
  }

  /** Adds a line to the text, which nobody changes any more, or begins the page with another picture. */
  async saveBody(): Promise<void> {
    const note = await this.readNote();
    if (!note) return;
    const { docApi } = this.kb;
    let lines = readLines(note.type, await docApi.getHtml(note.docGuid));
    const texts = lines.filter(isText);
    if (this.random.oneIn(3)) {
      const name = this.newName("picture");
      await docApi.saveResource(note.docGuid, name, new Blob([bytesOf(name)]));
      lines = [pictureLine(name), ...texts];
    } else {
      lines.splice(lines.length - this.random.below(texts.length + 1), 0, this.newText());
    }
    const html = writePage(note.type, lines);
    const options = { password: CERT_PASSWORD };
    this.noteSaved(await docApi.saveHtml(note.docGuid, html, "", findPictures(html), options), html);
  }

  /** The disk is full, which must leave the note as it was. */
  async failToSave(): Promise<void> {
    const note = await this.readNote();
    if (!note) return;
    const cache = Object.getPrototypeOf(await openBytes(this.device.page)) as Cache;
    const put = vi.spyOn(cache, "put").mockRejectedValue(new Error("disk full"));
    const saved = this.kb.docApi.saveHtml(note.docGuid, "never stored", "", [], { password: CERT_PASSWORD });
    await expect(saved).rejects.toThrow("disk full");
    put.mockRestore();
    await this.readNote(note);
  }

  /** Encrypts a note or takes its encryption off, which sends its page anew. */
  async switchProtection(): Promise<void> {
    const note = this.kb.kb.personal ? await this.readNote() : undefined;
    if (!note) return;
    const html = await this.kb.docApi.getHtml(note.docGuid);
    const changes = { protected: note.protected ? 0 : 1, password: CERT_PASSWORD };
    this.noteSaved(await this.kb.docApi.updateDocInfo(note.docGuid, changes), html);
  }

  async changeRecord(): Promise<void> {
    const note = await this.pickNote();
    if (!note) return;
    const field = this.random.pick(RECORD_FIELDS) ?? "title";
    const tagGuid = (await this.pickTag())?.tagGuid ?? "";
    const values = {
      title: this.newName("note"),
      category: (await this.pickFolder())?.location ?? "/My Notes/",
      // A team's note has one tag at most. Of a personal one, a tag is given or taken off.
      tags: this.kb.kb.personal ? xor(note.tagGuids, tagGuid ? [tagGuid] : []).join("*") : tagGuid,
    };
    const changed = await this.kb.docApi.updateDocInfo(note.docGuid, { [field]: values[field] });
    expect(changed[field]).toBe(values[field]);
    if (changed[field] !== note[field]) this.recordChanged(changed, [field], note.tagGuids);
  }

  async switchTop(): Promise<void> {
    const note = await this.pickNote();
    if (!note) return;
    await this.kb.docApi.switchTop(note.docGuid);
    this.record(unit.top(this.kbGuid, note.docGuid), note.top ? null : "yes");
  }

  async deleteNote(): Promise<void> {
    const note = await this.pickNote();
    if (!note) return;
    await this.kb.docApi.deleteDoc(note);
    this.noteDeleted(note);
  }

  async recoverNote(): Promise<void> {
    const note = this.random.pick(byName(await this.kb.deletedApi.getDeletedDocs(), ({ title }) => title));
    if (!note) return;
    await this.kb.deletedApi.recoverDeleted(note.docGuid);
    this.judge.recordOnServer(unit.note(this.kbGuid, note.docGuid), "yes");
  }

  /** Opens a note, or the given one, and holds its lines and pictures against the judge's list. */
  async readNote(given?: DocEntity): Promise<DocEntity | undefined> {
    const note = given ?? (await this.pickNote());
    if (!note) return undefined;
    const html = await this.open(note);
    // A page that two devices have changed holds the pictures of both.
    const names = findPictures(html);
    const body = unit.body(this.kbGuid, note.docGuid);
    for (const name of names) this.judge.check(body, this.device.name, name, (made) => made?.includes(name) ?? false);
    const shown = this.linesIn(note, html);
    for (const line of [...shown, ...this.linesOf(note)])
      this.judge.check(line, this.device.name, shown.some(({ name }) => name === line.name) ? "yes" : null);
    const pictures = await this.kb.docApi.getAllResources(note.docGuid);
    expect(names.length).toBeGreaterThan(0);
    // One that the other device has taken out is listed until the next save.
    expect(pictures.map(({ name }) => name)).toEqual(expect.arrayContaining(names));
    expect(pictures.map(({ buffer }) => new TextDecoder().decode(buffer))).toEqual(pictures.map(({ name }) => name));
    return this.kb.docApi.getDoc(note.docGuid);
  }

  async saveAttachment(): Promise<void> {
    const old = this.random.oneIn(2) ? await this.pickAttachment() : undefined;
    const docGuid = old?.docGuid ?? (await this.pickNote())?.docGuid;
    if (!docGuid) return;
    const name = this.newName("file");
    const saved = await this.kb.attachmentApi.saveAttachment(
      { docGuid, attGuid: old?.attGuid, name },
      new File([name], name),
    );
    this.recordAttachment(saved);
  }

  async deleteAttachment(): Promise<void> {
    const attachment = await this.pickAttachment();
    if (!attachment) return;
    await this.kb.attachmentApi.deleteAttachment(attachment);
    this.deleted(unit.attachment(this.kbGuid, attachment.attGuid));
  }

  async createTag(): Promise<void> {
    const name = this.newName("tag");
    this.record(unit.tag(this.kbGuid, (await this.kb.tagApi.createTag(name)).tagGuid), name);
  }

  async renameTag(): Promise<void> {
    const tag = await this.pickTag();
    if (!tag) return;
    tag.name = this.newName("tag");
    await this.kb.tagApi.updateTag(tag);
    this.record(unit.tag(this.kbGuid, tag.tagGuid), tag.name);
  }

  async deleteTag(): Promise<void> {
    const tag = await this.pickTag();
    if (!tag) return;
    const tagged = (await this.notes()).filter((note) => note.tagGuids.includes(tag.tagGuid));
    await this.kb.tagApi.deleteTag(tag);
    this.deleted(unit.tag(this.kbGuid, tag.tagGuid));
    for (const note of tagged) {
      const tags = without(note.tagGuids, tag.tagGuid).join(",");
      this.recordChanged(Object.assign(note.clone(), { tags }), ["tags"], note.tagGuids);
    }
  }

  async createFolder(): Promise<void> {
    if (!this.kb.kb.personal) return;
    const parent = this.random.oneIn(3) ? await this.pickFolder() : undefined;
    const { location } = await this.kb.folderApi.createFolder(this.newName("folder"), 0, parent);
    expect(await localFolders(this.device.page)).toContain(location);
    this.record(unit.folder(this.kbGuid, location), "yes");
  }

  /** Renames a folder, or deletes it with its notes. */
  async changeFolder(): Promise<void> {
    const folder = await this.pickFolder();
    if (!folder) return;
    const { location, parentLocation } = folder;
    const inside = (await this.notes()).filter((note) => note.category.startsWith(location));
    const before = (await localFolders(this.device.page)).filter((path) => path.startsWith(location));
    const name = this.random.oneIn(4) ? undefined : this.newName("folder");
    const moved = (path: string) => path.replace(location, `${parentLocation}${name}/`);

    await (name ? this.kb.folderApi.updateFolder(location, { name }) : this.kb.folderApi.deleteFolder(folder));
    for (const path of before) {
      const folder = unit.folder(this.kbGuid, path);
      this.record(folder, null, this.judge.hasUnsent(folder, this.device.name));
      if (name) this.record(unit.folder(this.kbGuid, moved(path)), "yes");
    }
    for (const note of inside) {
      if (name) this.recordChanged(Object.assign(note, { category: moved(note.category) }), ["category"]);
      else this.noteDeleted(note);
    }
  }

  async switchFavorite(): Promise<void> {
    const note = await this.pickNote();
    if (!note || !this.device.keepsLists) return;
    const { page } = this.device;
    const value = (await localFavorites(page)).split("*").find((each) => each.endsWith(note.docGuid));
    if (value) await page.user.favoriteApi.deleteFavorite({ value });
    else await page.user.favoriteApi.createFavorite(this.kbGuid, note.docGuid, "doc");
    expect((await localFavorites(page)).includes(note.docGuid)).toBe(!value);
    const favorite = unit.favorite(note.docGuid);
    // What was never sent is taken back here only, and another device may have added the same.
    const isUndone = value !== undefined && this.judge.hasUnsent(favorite, this.device.name);
    this.record(favorite, value ? null : "yes", isUndone);
  }

  async notes(): Promise<DocEntity[]> {
    const notes = await this.kb.docApi.getCategoryDocs();
    return byName(notes, ({ title }) => title).filter(({ title }) => title !== UNSENDABLE);
  }

  async attachments(): Promise<AttachmentEntity[]> {
    const rows = (await localRows(this.device.page, "attachments", this.kbGuid)) as unknown as AttachmentEntity[];
    return byName(rows, ({ name }) => name);
  }

  /** A download may find that the note has been encrypted or decrypted elsewhere; its user then opens it again. */
  private async open({ docGuid, protected: wasProtected }: DocEntity): Promise<string> {
    const { docApi } = this.kb;
    try {
      if (wasProtected) await docApi.decryptDoc(docGuid, CERT_PASSWORD);
      return await docApi.getHtml(docGuid);
    } catch (failure) {
      const note = await docApi.getDoc(docGuid);
      if (note.protected === wasProtected) throw failure;
      return this.open(note);
    }
  }

  private record(changed: Unit, value: Value, doubtful = false): void {
    this.judge.record(changed, this.device.name, value, doubtful);
  }

  private deleted(gone: Unit): void {
    this.judge.doubt(gone);
    this.record(gone, null);
  }

  /** A changed record alone doesn't save a note from a deletion made elsewhere. */
  private recordChanged(note: DocEntity, fields: readonly RecordField[], tagsBefore: string[] = []): void {
    for (const field of fields) {
      if (field === "tags" && this.kb.kb.personal) this.recordTags(note, tagsBefore);
      else this.record(unit.field(this.kbGuid, note.docGuid, field), note[field] || null);
    }
    this.record(unit.note(this.kbGuid, note.docGuid), "yes", true);
  }

  private recordTags({ docGuid, tagGuids }: DocEntity, before: string[]): void {
    for (const tagGuid of xor(tagGuids, before)) {
      const changed = unit.tagOfNote(this.kbGuid, docGuid, tagGuid);
      // What is taken back before it was sent counts as no change.
      const isUndone = this.judge.hasUnsent(changed, this.device.name);
      this.record(changed, tagGuids.includes(tagGuid) ? "yes" : null, isUndone);
    }
  }

  private noteSaved(note: DocEntity, html: string): void {
    this.record(unit.body(this.kbGuid, note.docGuid), html);
    for (const line of this.linesIn(note, html)) {
      if (this.attachmentsOf(note.docGuid).has(NOTE_WAS_DELETED)) this.judge.mayVanish(line);
      this.record(line, "yes");
    }
    this.record(unit.note(this.kbGuid, note.docGuid), "yes");
  }

  private linesIn({ docGuid, type }: DocEntity, html: string): Unit[] {
    const texts = readLines(type, html).filter(isText);
    return texts.map((text) => unit.line(this.kbGuid, docGuid, text));
  }

  /** All that anybody has ever written in it. */
  private linesOf({ docGuid }: DocEntity): Unit[] {
    return this.judge.unitsOf(this.kbGuid).filter(({ name }) => name.startsWith(`line ${docGuid}`));
  }

  private noteDeleted(note: DocEntity): void {
    const { docGuid } = note;
    this.record(unit.note(this.kbGuid, docGuid), null);
    const isField = ({ name }: Unit) => RECORD_FIELDS.some((field) => name === `${field} ${docGuid}`);
    for (const each of this.judge.unitsOf(this.kbGuid))
      if (isField(each) || each.name.startsWith(`tagOfNote ${docGuid}`)) this.judge.doubt(each);
    this.judge.mayVanish(unit.top(this.kbGuid, docGuid));
    this.judge.withdraw(unit.body(this.kbGuid, docGuid), this.device.name);
    // The note may come back with the text of a device that didn't know them yet.
    for (const line of this.linesOf(note)) this.judge.mayVanish(line);
    for (const attGuid of this.attachmentsOf(docGuid)) this.judge.mayVanish(unit.attachment(this.kbGuid, attGuid));
    this.attachmentsOf(docGuid).add(NOTE_WAS_DELETED);
  }

  /** Much like the others, as in a diary. */
  private newText(): string {
    const day = this.random.pick(["Monday", "Tuesday", "Friday"]);
    const mood = this.random.pick(["good", "fine", "tired"]);
    return `${day}: weight 72.${this.judge.now()} kg, sleep ${5 + this.random.below(4)} h, mood ${mood}`;
  }

  private newName(kind: string): string {
    return `${kind}${String(this.judge.now()).padStart(5, "0")}`;
  }

  private pick<Item>(items: Item[]): Item | undefined {
    return this.focused ? items.at(-1) : this.random.pick(items);
  }

  private async pickNote(): Promise<DocEntity | undefined> {
    return this.pick(await this.notes());
  }

  private async pickAttachment(): Promise<AttachmentEntity | undefined> {
    const attachment = this.pick(await this.attachments());
    // A file that two have replaced becomes two by itself.
    if (attachment && !this.attachmentsOf(attachment.docGuid).has(attachment.attGuid))
      this.recordAttachment(attachment, true);
    return attachment;
  }

  private recordAttachment({ docGuid, attGuid, name }: AttachmentEntity, doubtful = false): void {
    const attachment = unit.attachment(this.kbGuid, attGuid);
    const siblings = this.attachmentsOf(docGuid).add(attGuid);
    if (siblings.has(NOTE_WAS_DELETED)) this.judge.mayVanish(attachment);
    this.record(attachment, name, doubtful);
  }

  private async pickTag(): Promise<TagEntity | undefined> {
    return this.pick(byName(await this.kb.tagApi.getTreeTags(), ({ name }) => name));
  }

  private async pickFolder(): Promise<FolderEntity | undefined> {
    const rows = (await localRows(this.device.page, "folders", this.kbGuid)) as unknown as FolderEntity[];
    return this.random.pick(rows.filter(({ location }) => location.startsWith("/folder")));
  }
}

/** Among a note's attachments, marks that some device has deleted the note. */
const NOTE_WAS_DELETED = "deleted";

export const pictureLine = (name: string) => `<img src="index_files/${name}">`;
const findPictures = (html: string) => [...html.matchAll(/(?<=index_files\/)\w+/g)].map(([name]) => name);
const isText = (line: string) => !line.startsWith("<img");

export function writePage(type: string, lines: string[]): string {
  if (isLiteNote(type)) return markdownToHtml(lines.join("\n"));
  return `<html><body>${lines.map((line) => `<p>${line}</p>`).join("")}</body></html>`;
}

function readLines(type: string, html: string): string[] {
  const text = isLiteNote(type) ? getMarkdownFromHtml(html) : html.replace(/<(?!img).*?>/g, "\n");
  return text.split("\n").filter(Boolean);
}
