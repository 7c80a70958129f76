import type { AccountEntity } from "./account/AccountEntity.ts";
import type { ContainerHelper } from "./core/ContainerHelper.ts";
import { Action } from "./core/EventMessageEntity.ts";
import { RendererMessageClient } from "./core/RendererMessageClient.ts";
import { KbApi } from "./kb/KbApi.ts";
import type { KbEntity } from "./kb/KbEntity.ts";
import { KbMemberApi } from "./kb/KbMemberApi.ts";

/** All that a page does with one knowledge base. The API objects are the same in every bundle of it. */
export interface KbServices {
  /** The record that the bundle was asked for with; its owner may replace it by a newer one. */
  kb: KbEntity;
  readonly kbApi: KbApi;
  readonly kbMemberApi: KbMemberApi;
  /** Hears the notices about this knowledge base. */
  readonly messageClient: RendererMessageClient;
  /** Asks the worker to sync this knowledge base soon. */
  sync(): void;
}

export function getKbService(context: ContainerHelper, account: AccountEntity, kb: KbEntity): KbServices {
  const kbApi = context.getUserContainer(account).get(KbApi);
  const container = context.getKbContainer(account, kb);
  const messageClient = container.get(RendererMessageClient);
  return {
    kb,
    kbApi,
    kbMemberApi: container.get(KbMemberApi),
    messageClient,
    sync: () => messageClient.request(Action.Worker.StartSyncKb, { kbGuid: kb.kbGuid }),
  };
}
