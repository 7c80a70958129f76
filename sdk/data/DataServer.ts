import { mediaTypeOf } from "../../base/index.ts";
import { constants } from "../core/constants.ts";
import { endpoints } from "../core/endpoints.ts";
import type { RequestConfig } from "../core/RequestConfig.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { newData, type DataType, type NewData } from "./DataEntity.ts";

const PART_BYTES = 2_000_000;

/** A blob with the media type that a form gives a file of this name or ending. */
export function asFormFile(data: Blob, nameOrExt: string): Blob {
  return data.slice(0, data.size, mediaTypeOf(nameOrExt) || "application/octet-stream");
}

/** Moves the bytes of data objects to and from the knowledge server. */
export class DataServer extends ServerCalls {
  async downloadFile(kbGuid: string, docGuid: string, objId: string, objType: DataType): Promise<NewData> {
    const data = await this.download({
      url: endpoints.ks.downloadData,
      urlParams: { kbGuid, docGuid, objType, objId },
    });
    return newData({ kbGuid, docGuid }, objType, objId, data);
  }

  /**
   * Sends one object in parts, one after the other; an empty object is one empty part.
   * @param key What the upload of the object's record answered.
   */
  async uploadFile(
    kbGuid: string,
    docGuid: string,
    objId: string,
    objType: DataType,
    key: string,
    data: Blob,
    fileName: string,
    isLast?: boolean,
  ): Promise<void> {
    const partCount = Math.max(1, Math.ceil(data.size / PART_BYTES));
    for (let partIndex = 0; partIndex < partCount; partIndex++) {
      const form = new FormData();
      for (const [name, value] of Object.entries({ kbGuid, docGuid, objId, objType, key })) form.append(name, value);
      if (isLast !== undefined) form.append("isLast", isLast ? "1" : "0");
      form.append("partIndex", String(partIndex));
      form.append("partCount", String(partCount));
      const part = data.slice(partIndex * PART_BYTES, (partIndex + 1) * PART_BYTES);
      form.append("data", asFormFile(part, fileName), fileName);
      await this.http.request({
        url: endpoints.ks.uploadData,
        method: "POST",
        urlParams: { kbGuid, docGuid },
        data: form,
      });
    }
  }

  async downloadDocCover(kbGuid: string, docGuid: string): Promise<NewData> {
    const data = await this.download({ url: endpoints.ks.docCover, urlParams: { kbGuid, docGuid } });
    return newData({ kbGuid, docGuid }, "cover", constants.DocCover, data);
  }

  /** @returns The note's new cover version. */
  uploadDocCover(kbGuid: string, docGuid: string, data: Blob, fileName: string): Promise<number> {
    const form = new FormData();
    form.append("kbGuid", kbGuid);
    form.append("docGuid", docGuid);
    form.append("docCoverImage", asFormFile(data, fileName), fileName);
    return this.http.request({
      url: endpoints.ks.docCover,
      method: "POST",
      urlParams: { kbGuid, docGuid },
      data: form,
    });
  }

  async deleteDocCover(kbGuid: string, docGuid: string): Promise<void> {
    await this.http.request({ url: endpoints.ks.docCover, method: "DELETE", urlParams: { kbGuid, docGuid } });
  }

  /** A preview is filed under its template's guid in place of a knowledge base's. */
  async downloadTemplateAbstractImage(
    kbGuid: string,
    templateGuid: string,
    docGuid: string,
    abstractImage = 0,
  ): Promise<NewData> {
    const data = await this.download({
      url: endpoints.ks.templateAbstractImage,
      urlParams: { kbGuid, templateGuid, docGuid, abstractImage },
      useDefaultKbServer: true,
    });
    return newData({ kbGuid: templateGuid, docGuid }, "templateAbstractImage", String(abstractImage), data);
  }

  private download(config: Omit<RequestConfig, "method">): Promise<Blob> {
    return this.http.request({ ...config, method: "GET", responseType: "blob" });
  }
}
