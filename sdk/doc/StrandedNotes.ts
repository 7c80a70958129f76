import type { AttachmentEntity } from "../attachment/AttachmentEntity.ts";
import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import { CertRepository } from "../cert/CertRepository.ts";
import { constants } from "../core/constants.ts";
import { GuidTools } from "../core/GuidTools.ts";
import { Code, Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { newData, type NewData, type NoteKey } from "../data/DataEntity.ts";
import type { DropData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import type { NoteContent } from "../cert/notePackage.ts";
import type { KbEntity } from "../kb/KbEntity.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocEncryption } from "./DocEncryption.ts";
import { DocEntity, type NewDocFields } from "./DocEntity.ts";
import { hasUnsentBody } from "./DocRemover.ts";
import { DocServer } from "./DocServer.ts";
import { mergeServerDoc } from "./mergeServerDoc.ts";

/** A note that was changed here, and whose changes the server takes from this user no more. */
export interface StrandedNote extends NoteKey {
  title: string;
  /** Its text, or a file that is attached to it, is on this device only. */
  hasOwnContent: boolean;
}

interface Heir<Note extends DocEntity | undefined = DocEntity> {
  note: Note;
  /** Of a note that is stored together with it. */
  body: NewData[];
}

/**
 * Notes with unsent changes in which the user may no longer write, and those of knowledge bases that they have lost. What
 * only this device has of one becomes another note, and the note itself is again what the server has. The text of a
 * co-edited note lies with the editor, which sees to it itself.
 */
export class StrandedNotes extends DocComponent {
  private readonly attachments = this.container.get(AttachmentRepository);
  private readonly encryption = this.container.get(DocEncryption);
  private readonly kbs = this.userContainer.get("kb.service");

  /** In every knowledge base, by the rights that the last sync has read. */
  async find(): Promise<StrandedNote[]> {
    const found = new Map<string, StrandedNote>();
    for (const kbGuid of new Set([...(await this.docs.kbGuids()), ...(await this.attachments.kbGuids())])) {
      const kb = await this.findKb(kbGuid);
      const isStranded = (doc: DocEntity | undefined) => !kb || !doc?.canEdit(kb, this.account);
      for (const status of ["localInfoModified", "localDataModified"] as const) {
        for (const doc of await this.docs.query({ kbGuid, status })) {
          const { docGuid, title } = doc;
          if (isStranded(doc)) found.set(docGuid, { kbGuid, docGuid, title, hasOwnContent: hasUnsentBody(doc) });
        }
      }
      for (const { docGuid, name } of await this.attachments.query({ kbGuid, status: "localDataModified" })) {
        const doc = await this.docs.get(kbGuid, docGuid);
        if (isStranded(doc)) found.set(docGuid, { kbGuid, docGuid, title: doc?.title ?? name, hasOwnContent: true });
      }
    }
    return [...found.values()];
  }

  /**
   * Makes a note in this container's knowledge base of what only this device has, and gives the old one up, in one step.
   * A protected text stays protected.
   * @param emptyPage The text when there are only files.
   * @param password Of a protected text. One that is locked may need it.
   * @throws OrvSdkError AuthError when it does, and the password is missing or wrong. All stays as it is then.
   */
  async adopt(from: NoteKey, fields: NewDocFields, emptyPage: string, password?: string): Promise<DocEntity> {
    await this.fetchResources(from);
    const makeNote = async (doc: DocEntity | undefined): Promise<Heir> => {
      if (!doc || !hasUnsentBody(doc)) {
        const note = DocEntity.fromParam(this.userId, fields);
        return { note, body: [newData(note, "html", constants.IndexHtml, new TextEncoder().encode(emptyPage))] };
      }
      const { type, protected: isProtected, abstractText } = doc;
      const note = DocEntity.fromParam(this.userId, { ...fields, type, protected: isProtected });
      note.updateAbstract(abstractText);
      const move = (object: NewData): NewData => ({ ...object, kbGuid: note.kbGuid, docGuid: note.docGuid });
      if (isProtected && !(await this.data.open(from, constants.IndexHtml)))
        return { note, body: [await this.moveLocked(from, note, password)] };
      const page = move(await this.data.ensure(from, constants.IndexHtml));
      const stored = await this.data.openResources(from);
      const resources = stored.filter(({ status }) => status === "normal").map(move);
      if (!isProtected) return { note, body: [page, ...resources] };
      return { note, body: [await this.encryption.seal(page, resources, undefined)] };
    };
    return this.giveUp(from, makeNote);
  }

  /** The package opens as it is where the same certificate counts. For another one it is sealed anew. */
  private async moveLocked(
    from: NoteKey,
    { kbGuid, docGuid }: NoteKey,
    password: string | undefined,
  ): Promise<NewData> {
    const heir = { kbGuid, docGuid };
    const kb = await this.findKb(from.kbGuid);
    // Of a knowledge base that is lost we don't know the team, but this device still has the certificate.
    const owners = kb
      ? [kb.bizGuid || this.userGuid]
      : (await this.container.get(CertRepository).all()).map((cert) => cert.userOrBizGuid);
    if (owners.every((owner) => owner === (this.kb.bizGuid || this.userGuid)))
      return { ...(await this.data.ensure(from, constants.IndexQmz)), ...heir };
    const { page, resources } = await this.unseal(from, owners, password);
    return this.encryption.seal(
      newData(heir, "html", constants.IndexHtml, page),
      Array.from(resources, ([name, bytes]) => newData(heir, "resource", name, bytes)),
      undefined,
    );
  }

  private async unseal(from: NoteKey, owners: string[], password: string | undefined): Promise<NoteContent> {
    const locked = OrvSdkError.error(Code.AuthError, "the note is locked", Extern.Encrypt);
    if (!password) throw locked;
    const tries = await Promise.allSettled(
      owners.map((owner) => this.encryption.unseal(from, password, owner === this.userGuid ? undefined : owner)),
    );
    const opened = tries.find((outcome) => outcome.status === "fulfilled");
    if (opened) return opened.value;
    const [first, ...others] = tries;
    throw first?.status === "rejected" && others.length === 0 ? first.reason : locked;
  }

  /** @param heir The note that has got the text, where there was one. It gets the attached files too. */
  async release(note: NoteKey, heir?: DocEntity): Promise<void> {
    await this.giveUp(note, async () => ({ note: heir, body: [] }));
  }

  /** From then on the note is what the server has, or gone. */
  private async giveUp<Note extends DocEntity | undefined>(
    from: NoteKey,
    findHeir: (doc: DocEntity | undefined) => Promise<Heir<Note>>,
  ): Promise<Note> {
    const { kbGuid, docGuid } = from;
    const server = await this.fetchRecord(from);
    return withNoteLock(docGuid, async () => {
      const doc = await this.docs.get(kbGuid, docGuid);
      const { note: heir, body } = await findHeir(doc);
      const files = await this.attachments.queryNotes([from]);
      const unsent = files.filter(({ hasUnsentFile }) => hasUnsentFile);
      const hasOwnText = doc !== undefined && hasUnsentBody(doc);
      OrvSdkError.assert(heir ? body.length > 0 || !hasOwnText : !hasOwnText && unsent.length === 0, "no heir");

      const moved: AttachmentEntity[] = [];
      const packages: NewData[] = [];
      for (const file of heir ? unsent : []) {
        const stored = await this.data.open(from, file.attGuid);
        if (!heir || !stored) continue;
        const place = { kbGuid: heir.kbGuid, docGuid: heir.docGuid };
        const attGuid = GuidTools.gen();
        moved.push(Object.assign(file.clone(), place, { attGuid, version: 0 }));
        packages.push({ ...stored, ...place, dataId: attGuid });
      }
      const change = async (drop: DropData) => {
        if (heir && body.length > 0) await this.docs.put(heir);
        await this.attachments.putDirect(moved);
        await this.attachments.bulkDelete(server ? unsent : files);
        await drop(await this.dataRows(from));
        if (server) return this.docs.put(server);
        await this.docs.delete(kbGuid, docGuid);
        // Who is let into a group again gets the note only by reading all of them anew.
        await this.container.get("kb.version.service").updateKbVersion(kbGuid, { docVersion: 0, attVersion: 0 });
      };
      await this.data.change(["docs", "attachments", "kbVersions"], change, [...body, ...packages]);
      return heir;
    });
  }

  private async findKb(kbGuid: string): Promise<KbEntity | undefined> {
    return (await this.kbs.getKbs()).find((kb) => kb.kbGuid === kbGuid);
  }

  /** Nothing when the note, or its whole knowledge base, is gone for this user. */
  private async fetchRecord({ kbGuid, docGuid }: NoteKey): Promise<DocEntity | undefined> {
    const kb = await this.findKb(kbGuid);
    if (!kb) return undefined;
    try {
      const server = this.context.getKbContainer(this.account, kb).get(DocServer);
      return mergeServerDoc(undefined, await server.getDoc(kbGuid, docGuid)).record;
    } catch (error) {
      if (OrvSdkError.isRefusal(error)) return undefined;
      throw error;
    }
  }

  /** As far as they can still be had. A picture that can't must not hold up the text. */
  private async fetchResources({ kbGuid, docGuid }: NoteKey): Promise<void> {
    const kb = await this.findKb(kbGuid);
    if (!kb) return;
    const docs = this.context.getKbContainer(this.account, kb).get("doc.service");
    const names = await docs.getResourceNames(kbGuid, docGuid);
    await Promise.allSettled(names.map((name) => docs.getResource(kbGuid, docGuid, name)));
  }
}
