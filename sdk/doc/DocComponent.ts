import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { constants } from "../core/constants.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { OrvTools } from "../core/OrvTools.ts";
import { newData, toBytes, type DataRow, type NewData, type NoteKey } from "../data/DataEntity.ts";
import { mergePages } from "../merge/mergePages.ts";
import type { DocEntity } from "./DocEntity.ts";
import { DocRepository } from "./DocRepository.ts";
import { DocServer } from "./DocServer.ts";

async function textOf({ data }: Pick<NewData, "data">): Promise<string> {
  return OrvTools.arrayBufferToString(await toBytes(data));
}

/** Base of `DocService` and of the classes among which it shares out its work. */
export abstract class DocComponent extends BaseInjectClass {
  protected readonly docs = this.container.get(DocRepository);
  protected readonly docServer = this.container.get(DocServer);
  protected readonly data = this.container.get("data.service").dataRepository;
  protected readonly dataServer = this.container.get("data.service").dataServer;
  protected readonly logger = this.container.get("common.logger");

  /** @throws OrvSdkError NotFound when the note is not stored, Forbidden when the user may not change it. */
  async checkPermission(kbGuid: string, docGuid: string): Promise<DocEntity> {
    const doc = await this.docs.ensure(kbGuid, docGuid);
    this.checkEditable(doc);
    return doc;
  }

  protected checkEditable(doc: DocEntity): void {
    if (!doc.canEdit(this.kb, this.account)) throw OrvSdkError.forbid("can not edit");
  }

  /** The id of the object that is the note's body on the server. */
  protected bodyId(doc: DocEntity): string {
    return doc.protected ? constants.IndexQmz : constants.IndexHtml;
  }

  /**
   * Store this with each change of the body, made under the note's lock: when that goes up, others may have written in what
   * the server has. It has the page from before the first change or, if that one has arrived, the page that was sent last.
   */
  protected async copyBase(doc: DocEntity): Promise<NewData[]> {
    const isFirst = doc.status !== "localDataModified";
    if (!isFirst && !doc.basedOn?.includes(doc.dataMd5)) return [];
    const { IndexHtml, BaseHtml, SentHtml, IndexQmz, BaseQmz, SentQmz } = constants;
    const page = await this.data.open(doc, IndexHtml);
    // What a closing window has left of a protected note is stored before that is unlocked.
    const body = page ?? (doc.protected ? await this.data.open(doc, IndexQmz) : undefined);
    const [pageId, sealedId] = isFirst && !doc.mayBeLost ? [BaseHtml, BaseQmz] : [SentHtml, SentQmz];
    return body ? [{ ...newData(doc, body.dataType, page ? pageId : sealedId, body.data), mark: doc.dataMd5 }] : [];
  }

  /**
   * Puts the page that is stored here together with that of others.
   * @param before What both were made from, if it isn't the base that is stored.
   * @returns The page to store, with theirs as the one from which it was made, and whether it differs from ours.
   */
  protected async joinPage(doc: DocEntity, page: NewData, theirs: Pick<NewData, "data">, before?: NewData) {
    const known = before ?? (await this.data.open(doc, constants.BaseHtml));
    const [mine, others] = [await textOf(page), await textOf(theirs)];
    const html = doc.hasServerText ? others : mergePages(doc.type, known && (await textOf(known)), others, mine);
    return {
      next: newData(doc, "html", constants.IndexHtml, new Blob([html])),
      base: newData(doc, "html", constants.BaseHtml, theirs.data),
      hasTheirs: html !== mine,
    };
  }

  protected dataRows({ kbGuid, docGuid }: NoteKey): Promise<DataRow[]> {
    return this.data.rows.query({ kbGuid, docGuid });
  }

  protected debug(message: string): void {
    this.logger.debug(`doc service: ${message}`);
  }
}
