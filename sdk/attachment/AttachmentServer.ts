import { endpoints } from "../core/endpoints.ts";
import type { RequestConfig } from "../core/RequestConfig.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { AttachmentEntity } from "./AttachmentEntity.ts";

/** The knowledge server's calls about attachment records. */
export class AttachmentServer extends ServerCalls {
  /** @returns With `withData`, the key under which the package is to follow. */
  uploadAttachmentInfo(
    kbGuid: string,
    attachment: AttachmentEntity,
    withData: boolean,
  ): Promise<{ version: number; key?: string }> {
    return this.http.request({
      url: endpoints.ks.uploadAttachmentInfo,
      method: "POST",
      urlParams: { kbGuid, docGuid: attachment.docGuid, attGuid: attachment.attGuid },
      data: { ...attachment.toPlain(), withData },
    });
  }

  async downloadAttachmentInfo(kbGuid: string, docGuid: string, attGuid: string): Promise<AttachmentEntity> {
    return AttachmentEntity.fromPlain(await this.get(endpoints.ks.getAttachmentInfo, { kbGuid, docGuid, attGuid }));
  }

  async getAttachmentsByVersion(kbGuid: string, version: number, count: number): Promise<AttachmentEntity[]> {
    return AttachmentEntity.fromPlainList(
      await this.get(endpoints.ks.getAttachmentsByVersion, { kbGuid, version, count }),
    );
  }

  async getDocAttachments(kbGuid: string, docGuid: string): Promise<AttachmentEntity[]> {
    return AttachmentEntity.fromPlainList(await this.get(endpoints.ks.getDocAttachments, { kbGuid, docGuid }));
  }

  private get(url: string, urlParams: RequestConfig["urlParams"]): Promise<unknown> {
    return this.http.request({ url, method: "GET", urlParams });
  }
}
