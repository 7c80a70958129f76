import { Logger } from "../base/index.ts";
import {
  ContainerHelper,
  isMessageOfType,
  type Platform,
  sdkServiceRegistry,
  SYNCING_KEY,
  WORKER_PING,
  type WorkerPing,
} from "../sdk/index.ts";
import { DocRelays } from "./editor/DocRelays.ts";
import { editorMessageEventListener, type Reply } from "./editor/editorMessageEventListener.ts";
import { EditorResources } from "./editor/EditorResources.ts";
import { EditorTokens } from "./editor/EditorTokens.ts";
import { fetchInterceptor } from "./fetchInterceptor.ts";
import { messageListener } from "./messageListener.ts";
import { OfflineSync } from "./sync/OfflineSync.ts";
import { addSyncAllTask } from "./syncTasks.ts";
import { WorkerSession } from "./WorkerSession.ts";

/** Time for the request that woke the worker to take the place of the resumed sync. */
const RESUME_DELAY_MS = 1000;

/** All that the worker does, apart from the browser's events, which `main.ts` hands in. */
export class SyncWorker {
  readonly session: WorkerSession;
  readonly resources: EditorResources;
  private resumed: Promise<void> | undefined;

  constructor(platform: Platform) {
    this.session = new WorkerSession(new ContainerHelper(platform, sdkServiceRegistry));
    this.resources = new EditorResources(this.session);
    const { queue, wanted } = this.resources;
    this.relays.wantedFiles = wanted;
    this.relays.sendFiles = (appId, docId) => queue.sendFiles(appId, docId);
  }

  private get relays(): DocRelays {
    return this.session.context.getGlobalContainer().get(DocRelays);
  }

  /**
   * Picks up where a stopped worker left off: its tasks were in memory, but all unsent work is in the databases.
   * Only the active worker may do so, so it happens with the first event, not when the script is loaded.
   */
  resume(): Promise<void> {
    this.resumed ??= this.restartSync().catch((err: unknown) => Logger.error("failed to resume the sync", { err }));
    return this.resumed;
  }

  /** Each listener takes the messages of its own form. It never fails. */
  async onMessage(posted: unknown, reply?: Reply): Promise<void> {
    const { session } = this;
    await this.resume();
    try {
      if (isMessageOfType<WorkerPing>(posted, WORKER_PING) && posted.deviceId)
        session.context.setDeviceId(posted.deviceId);
      // Pages speak up when the network is back, when somebody has signed in, and when a note has been synchronised.
      void this.resources.queue.processResQueue();
      await messageListener(session, posted);
      await editorMessageEventListener(session, posted, reply);
      await this.relays.syncEditorDocMessageEventListener(posted);
    } catch (err) {
      Logger.error("failed to handle a message of a page", { err });
    }
  }

  /** The answer of the first listener that takes the request; nothing leaves it to the network. */
  onFetch(request: Request): Promise<Response> | undefined {
    void this.resume();
    return this.resources.editorFetchEventListener(request) ?? fetchInterceptor(this.session, request);
  }

  /** Whether a sync, an offline download or the upload of a file is running. */
  async isBusy(): Promise<boolean> {
    if (this.resources.queue.isBusy || this.session.currentUser?.get(OfflineSync).downloadingData) return true;
    return Boolean(await this.session.context.getAccountSettings().getSettings(SYNCING_KEY));
  }

  async getEditorToken(kbGuid: string, docGuid: string): ReturnType<EditorTokens["getEditorToken"]> {
    return (await this.session.ensureUser()).get(EditorTokens).getEditorToken(kbGuid, docGuid);
  }

  private async restartSync(): Promise<void> {
    // Left by a worker that was stopped in a sync, the flag would tell of one for ever.
    await this.session.context.getAccountSettings().delSettings(SYNCING_KEY);
    const user = await this.session.findUser();
    if (user) {
      const failed = (err: unknown) => Logger.error("failed to remove orphans", { err });
      void user.get("data.service").dataRepository.removeOrphans().catch(failed);
      addSyncAllTask(user, RESUME_DELAY_MS);
    }
    void this.resources.queue.processResQueue();
  }
}
