import { Logger } from "../../base/index.ts";
import type { BizEntity, KbEntity, UserServices } from "../../sdk/index.ts";
import { KbList } from "./KbList.ts";

function lacksTeam(kb: KbEntity, bizs: BizEntity[]): boolean {
  return kb.type !== "person" && !!kb.bizGuid && !bizs.some((biz) => biz.bizGuid === kb.bizGuid);
}

/** Reads the stored knowledge bases and teams, and asks the server when they don't add up. */
export async function readKbList({ kbApi, bizApi }: UserServices): Promise<KbList> {
  let [kbs, bizs] = await Promise.all([kbApi.getKbs(), bizApi.getBizs()]);
  if (kbs.length === 0 || kbs.some((kb) => lacksTeam(kb, bizs))) {
    try {
      [kbs, bizs] = await Promise.all([kbApi.getKbs(true), bizApi.getBizs(true)]);
    } catch (err) {
      if (kbs.length === 0) throw err;
      Logger.warn("Failed to read the teams again", { err });
    }
  }
  // One base without its team must not keep the user from all the others.
  const orphans = kbs.filter((kb) => lacksTeam(kb, bizs));
  for (const kb of orphans) Logger.error(`can not find biz: ${kb.bizGuid}, leaving out kb ${kb.kbGuid}`);
  return new KbList(
    bizs,
    kbs.filter((kb) => !orphans.includes(kb)),
  );
}
