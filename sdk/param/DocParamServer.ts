import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { DocParamEntity } from "./DocParamEntity.ts";

/** The knowledge server's calls about note parameters. */
export class DocParamServer extends ServerCalls {
  async getDocParamsByVersion(kbGuid: string, version: number, count: number): Promise<DocParamEntity[]> {
    const urlParams = { kbGuid, version, count };
    return DocParamEntity.fromPlainList(
      await this.http.request({ url: endpoints.ks.docParamByVersion, method: "GET", urlParams }),
    );
  }

  async uploadDocParams(kbGuid: string, params: DocParamEntity[]): Promise<void> {
    if (params.length === 0) return;
    const data = params.map((param) => param.toPlain());
    await this.http.request({ url: endpoints.ks.uploadDocParam, method: "POST", urlParams: { kbGuid }, data });
  }
}
