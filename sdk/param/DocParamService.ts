import { uniq } from "es-toolkit";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { NoteKey } from "../data/DataEntity.ts";
import type { DocParam } from "../doc/DocEntity.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { RefusedUploads } from "../doc/RefusedUploads.ts";
import type { SendNotice } from "../doc/syncCallbacks.ts";
import { uploadTogether } from "../doc/uploadEach.ts";
import { copyParams } from "./copyParams.ts";
import { DocParamEntity } from "./DocParamEntity.ts";
import { DocParamRepository } from "./DocParamRepository.ts";
import { DocParamServer } from "./DocParamServer.ts";

/** Note parameters. Each is stored together with its copy in the note's `params`, so the two never differ. */
export class DocParamService extends BaseInjectClass {
  private readonly params = this.container.get(DocParamRepository);
  private readonly docs = this.container.get(DocRepository);
  private readonly server = this.container.get(DocParamServer);
  private readonly refusals = this.container.get(RefusedUploads);

  /** @param uploadNow Send it at once and store it only then. Otherwise the call may join a transaction. */
  async saveDocParams(fields: NoteKey & DocParam, uploadNow = false): Promise<void> {
    const param = DocParamEntity.fromPlain({
      ...fields,
      version: 0,
      status: uploadNow ? "normal" : "localDataModified",
    });
    if (uploadNow) await this.server.uploadDocParams(param.kbGuid, [param]);
    await this.transaction(() => this.store(param.kbGuid, [param]));
  }

  /** A parameter that was saved again while the request ran stays unsent. */
  async uploadDocParams(kbGuid: string, send: SendNotice): Promise<void> {
    const changed = await this.params.query({ kbGuid, status: "localDataModified" });
    await uploadTogether(
      changed,
      (part) => this.upload(kbGuid, part),
      async (param, error) => {
        const { title = "" } = (await this.docs.get(kbGuid, param.docGuid)) ?? {};
        await this.refusals.skip(error, { kind: "param", note: param, guid: param.docGuid, title }, send);
      },
    );
  }

  private async upload(kbGuid: string, sent: DocParamEntity[]): Promise<void> {
    await this.server.uploadDocParams(kbGuid, sent);
    await this.params.transaction(async () => {
      const stored = await this.params.getStored(sent);
      const unchanged = sent.filter((param, index) => stored[index]?.value === param.value);
      for (const param of unchanged) param.status = "normal";
      await this.params.putDirect(unchanged);
    });
  }

  /** Stores one page of the server's parameters, except those with an unsent or a newer value, and gives the whole page. */
  async downloadDocParams(kbGuid: string, version: number, count: number): Promise<DocParamEntity[]> {
    const page = await this.server.getDocParamsByVersion(kbGuid, version, count);
    await this.transaction(async () => {
      const stored = await this.params.getStored(page);
      const isNewer = ({ version }: DocParamEntity, index: number) => {
        const param = stored[index];
        return !param || (param.status !== "localDataModified" && param.version <= version);
      };
      await this.store(kbGuid, page.filter(isNewer));
    });
    return page;
  }

  private async store(kbGuid: string, params: DocParamEntity[]): Promise<void> {
    await this.params.putDirect(params);
    // Each note once: one with thousands of them is large.
    const keys = uniq(params.map(({ docGuid }) => docGuid)).map((docGuid): [string, string] => [kbGuid, docGuid]);
    const docs = (await this.docs.getMany(keys)).filter((doc) => doc !== undefined);
    copyParams(params, docs);
    await this.docs.putDirect(docs);
  }

  private transaction(action: () => Promise<void>): Promise<void> {
    return this.container.get("common.repository").executeInTransaction("rw", action, "docParams", "docs");
  }
}
