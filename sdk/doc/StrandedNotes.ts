import type { AttachmentEntity } from "../attachment/AttachmentEntity.ts";
import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import { constants } from "../core/constants.ts";
import { GuidTools } from "../core/GuidTools.ts";
import { OrvSdkError, ServerCode } from "../core/OrvSdkError.ts";
import { newData, type NewData, type NoteKey } from "../data/DataEntity.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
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
   * A protected text stays protected, and one that is locked stays where it is.
   * @param emptyPage The text when there are only files.
   */
  async adopt({ kbGuid, docGuid }: NoteKey, fields: NewDocFields, emptyPage: string): Promise<DocEntity> {
    const from = { kbGuid, docGuid };
    const doc = await this.docs.get(kbGuid, docGuid);
    if (!doc || !hasUnsentBody(doc)) {
      const heir = DocEntity.fromParam(this.userId, fields);
      const page = newData(heir, "html", constants.IndexHtml, new TextEncoder().encode(emptyPage));
      await this.release(from, heir, [page]);
      return heir;
    }
    const { type, protected: isProtected, abstractText } = doc;
    const heir = DocEntity.fromParam(this.userId, { ...fields, type, protected: isProtected });
    heir.updateAbstract(abstractText);
    await this.fetchResources(from);
    const objects = [await this.data.ensure(from, constants.IndexHtml), ...(await this.data.openResources(from))]
      .filter(({ status }) => status === "normal")
      .map((object): NewData => ({ ...object, kbGuid: heir.kbGuid, docGuid: heir.docGuid }));
    const [page, ...resources] = objects;
    if (isProtected && page) objects.push(await this.encryption.seal(page, resources, undefined));
    await this.release(from, heir, objects);
    return heir;
  }

  /**
   * Gives the note up here: it is what the server has, or gone.
   * @param heir Gets the attached files that were never sent.
   * @param body Of an heir that is new.
   */
  async release(note: NoteKey, heir?: DocEntity, body: NewData[] = []): Promise<void> {
    const { kbGuid, docGuid } = note;
    const server = await this.fetchRecord(note);
    await withNoteLock(docGuid, async () => {
      const files = await this.attachments.queryNotes([note]);
      const unsent = files.filter(({ hasUnsentFile }) => hasUnsentFile);
      OrvSdkError.assert(heir || unsent.length === 0, "no note takes the attached files");
      const moved: AttachmentEntity[] = [];
      const packages: NewData[] = [];
      for (const file of heir ? unsent : []) {
        const stored = await this.data.open(note, file.attGuid);
        if (!heir || !stored) continue;
        const place = { kbGuid: heir.kbGuid, docGuid: heir.docGuid };
        const attGuid = GuidTools.gen();
        moved.push(Object.assign(file.clone(), place, { attGuid, version: 0 }));
        packages.push({ ...stored, ...place, dataId: attGuid });
      }
      await this.data.change(
        ["docs", "attachments"],
        async (drop) => {
          if (heir && body.length > 0) await this.docs.put(heir);
          await this.attachments.putDirect(moved);
          await this.attachments.bulkDelete(server ? unsent : files);
          await drop(await this.dataRows(note));
          if (server) await this.docs.put(server);
          else await this.docs.delete(kbGuid, docGuid);
        },
        [...body, ...packages],
      );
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
      const codes: number[] = [ServerCode.NotExistError, ServerCode.Permission];
      if (error instanceof OrvSdkError && error.server && codes.includes(error.code)) return undefined;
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
