import { Action, EventMessageEntity, OrvSdkError } from "../sdk/index.ts";
import { DocRelays } from "./editor/DocRelays.ts";
import { addSyncAllTask, addSyncKbTasks } from "./syncTasks.ts";
import type { WorkerSession } from "./WorkerSession.ts";

/** Turns a page's request into tasks of its user. Requests that name no stored account are ignored. */
export async function messageListener(session: WorkerSession, posted: unknown): Promise<void> {
  const message = EventMessageEntity.read(posted);
  if (!message) return;
  const { context } = session;
  const account = await context.getAccountService().getAccount(message.account.userGuid);
  if (account?.userId !== message.account.userId) return;
  if (message.action === Action.Worker.Logout) return session.leave(account.userGuid);
  // A window that has missed the sign-out must not start the sync again.
  if (account.current !== 1) return;

  const user = session.enter(account);
  const { kbGuid, docGuid, delay } = message.data;
  user
    .get("common.logger")
    .debug(`receive message from renderer, ${message.toString()}`, { class: "WorkerMessageClient" });
  switch (message.action) {
    case Action.Worker.StartSync:
      return addSyncAllTask(user, delay);
    case Action.Worker.StartSyncKb:
      OrvSdkError.checkParam(kbGuid, "no kb guid for sync kb message");
      return addSyncKbTasks(user, kbGuid, delay);
    case Action.Worker.DeleteDoc:
      if (kbGuid && docGuid) await context.getGlobalContainer().get(DocRelays).deleteDoc(kbGuid, docGuid);
  }
}
