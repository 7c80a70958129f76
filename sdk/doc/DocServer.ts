import { endpoints } from "../core/endpoints.ts";
import { OrvTools, type Bytes } from "../core/OrvTools.ts";
import type { RequestConfig } from "../core/RequestConfig.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { constants } from "../core/constants.ts";
import { newData, type NewData } from "../data/DataEntity.ts";
import { asFormFile } from "../data/DataServer.ts";
import type { TemplateEntity } from "../template/TemplateEntity.ts";
import { DocEntity } from "./DocEntity.ts";

/** What lets this user into a co-edited note at the editing service. */
export interface EditorToken {
  userId: string;
  editorPermission: "r" | "w";
  editorToken: string;
  displayName: string;
  avatarUrl: string;
}

/** A comment on a note that is not co-edited. */
export interface NoteComment {
  kbGuid: string;
  docGuid: string;
  sn: number;
  /** The comment that this one answers. */
  parentSN?: number | null;
  /** Markdown. */
  body: string;
  created: number;
  userGuid: string;
  userName: string;
}

export interface ResourceInfo {
  name: string;
  time: number;
  size: number;
  /** See `contentHash`. A placeholder has none. */
  hash?: string;
}

interface UploadTicket {
  /** Goes with every object of the body. */
  key?: string;
  /** The names of the resources that the server lacks. */
  resources?: string[];
}

export interface DownloadedDoc {
  doc: DocEntity;
  /** Present when the body is an encrypted package. */
  url?: string;
  resources?: (Pick<ResourceInfo, "name"> & Partial<ResourceInfo>)[];
  /** The `dataMd5` of the bodies from which this one was made, as far as the server knows. */
  lineage?: string[];
  htmlEntity?: NewData;
}

function wireRecord(doc: DocEntity): object {
  const { abstractText, params, highlight, ...record } = doc.toPlain();
  return record;
}

/** The knowledge server's calls about notes. */
export class DocServer extends ServerCalls {
  getEditorToken(kbGuid: string, docGuid: string): Promise<EditorToken> {
    return this.http.request({ url: endpoints.ks.getEditorToken, method: "POST", urlParams: { kbGuid, docGuid } });
  }

  getOwnVersion(kbGuid: string, docGuid: string): Promise<number> {
    return this.http.request({ url: endpoints.ks.ownVersion, method: "GET", urlParams: { kbGuid, docGuid } });
  }

  getCategoryDocs(kbGuid: string, category: string, start: number, count: number): Promise<DocEntity[]> {
    return this.list(endpoints.ks.getDocsByCategory, { kbGuid, category, start, count });
  }

  getTagDocs(kbGuid: string, tagGuid: string): Promise<DocEntity[]> {
    const page = { start: 0, count: 200, orderBy: "modified", ascending: "desc" };
    return this.list(endpoints.ks.getDocsByTag, { kbGuid, tagGuid, ...page });
  }

  getDocsByVersion(kbGuid: string, version: number, count: number): Promise<DocEntity[]> {
    return this.list(endpoints.ks.getDocsByVersion, { kbGuid, version, count });
  }

  search(kbGuid: string, keyword: string): Promise<DocEntity[]> {
    return this.list(endpoints.ks.searchDocs, { kbGuid, keyword });
  }

  async getDoc(kbGuid: string, docGuid: string): Promise<DocEntity> {
    return (await this.download(kbGuid, docGuid, 0)).doc;
  }

  downloadDocData(kbGuid: string, docGuid: string): Promise<DownloadedDoc> {
    return this.download(kbGuid, docGuid, 1);
  }

  uploadDocInfo(kbGuid: string, doc: DocEntity, html?: string, resources?: ResourceInfo[]): Promise<UploadTicket> {
    return this.http.request({
      url: endpoints.ks.uploadDocInfo,
      method: "POST",
      urlParams: { kbGuid, docGuid: doc.docGuid },
      data: { ...wireRecord(doc), withData: doc.protected ? true : undefined, html, resources },
      // A refused page of up to 10 MB would be copied into the run log at every sync.
      noLog: html !== undefined,
    });
  }

  getCommentCount(kbGuid: string, docGuid: string): Promise<number> {
    return this.http.request({ url: endpoints.ks.commentCount, method: "GET", urlParams: { kbGuid, docGuid } });
  }

  getComments(kbGuid: string, docGuid: string): Promise<NoteComment[]> {
    return this.http.request({ url: endpoints.ks.comments, method: "GET", urlParams: { kbGuid, docGuid } });
  }

  async addComment(kbGuid: string, docGuid: string, body: string, parentSN?: number | null): Promise<void> {
    const data = { body, parentSN };
    await this.http.request({ url: endpoints.ks.commentAdd, method: "POST", urlParams: { kbGuid, docGuid }, data });
  }

  async delComment(kbGuid: string, docGuid: string, sn: number): Promise<void> {
    await this.http.request({ url: endpoints.ks.commentDel, method: "DELETE", urlParams: { kbGuid, docGuid, sn } });
  }

  sendMessage(kbGuid: string, docGuid: string, messageType: number, receiverIds: string[]): Promise<unknown> {
    const data = { messageType, receiverIds };
    return this.http.request({ url: endpoints.ks.sendMessage, method: "POST", urlParams: { kbGuid, docGuid }, data });
  }

  createTemplateDoc(kbGuid: string, template: TemplateEntity, doc: DocEntity, title?: string): Promise<unknown> {
    const data = {
      templateKbGuid: template.kbGuid,
      templateGuid: template.templateGuid,
      templateDocGuid: template.docGuid || undefined,
      doc: wireRecord(doc),
      title,
    };
    return this.http.request({ url: endpoints.ks.createTemplateDoc, method: "POST", urlParams: { kbGuid }, data });
  }

  /** @returns The guid of the copy, which has no comments. */
  copyCoEditDoc(
    kbGuid: string,
    sourceDocGuid: string,
    title: string,
    category: string,
    tags: string,
    markers: string,
  ): Promise<string> {
    const doc = { kbGuid, title, category, tags, type: "collaboration", markers };
    const data = { destKbGuid: kbGuid, sourceDocGuid, withComments: false, doc };
    return this.http.request({ url: endpoints.ks.copyCoEditDoc, method: "POST", urlParams: { kbGuid }, data });
  }

  async createNoteByWord(
    kbGuid: string,
    fileType: string,
    title: string,
    bytes: Bytes | ArrayBuffer | Blob,
  ): Promise<DocEntity> {
    const data = new FormData();
    for (const [name, value] of Object.entries({ kbGuid, fileType, title })) data.append(name, value);
    data.append("data", asFormFile(new Blob([bytes]), fileType), title);
    const url = endpoints.ks.importWord2Doc;
    return DocEntity.fromPlain(await this.http.request({ url, method: "POST", urlParams: { kbGuid }, data }));
  }

  private async list(url: string, urlParams: RequestConfig["urlParams"]): Promise<DocEntity[]> {
    return DocEntity.fromPlainList(await this.http.request({ url, method: "GET", urlParams }));
  }

  private async download(kbGuid: string, docGuid: string, downloadData: 0 | 1): Promise<DownloadedDoc> {
    type Answer = Pick<DownloadedDoc, "url" | "resources" | "lineage"> & { info: unknown; html?: string | null };
    const { info, html, url, resources, lineage } = await this.http.request<Answer>({
      url: endpoints.ks.downloadDocInfo,
      method: "GET",
      urlParams: { kbGuid, docGuid, downloadInfo: 1, downloadData },
    });
    const page = typeof html === "string" ? OrvTools.stringToArrayBuffer(html) : undefined;
    const htmlEntity = page && newData({ kbGuid, docGuid }, "html", constants.IndexHtml, page);
    return { doc: DocEntity.fromPlain(info), url, resources, lineage, htmlEntity };
  }
}
