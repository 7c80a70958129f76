// The script of a page that has the data layer and the sync worker, but no screens. Tests reach it as `window.client`.
import {
  type AccountEntity,
  Action,
  type EventMessageEntity,
  type KbServices,
  rendererSdk,
  startSyncWorker,
  type UserServices,
} from "../../sdk/index.ts";

export class DataLayerClient {
  user!: UserServices;
  /** The personal knowledge base. */
  kb!: KbServices;

  async signIn(userId: string, password: string): Promise<void> {
    await this.bind(await rendererSdk.accountApi.login(userId, password, location.origin));
  }

  /** After a reload. */
  async resume(): Promise<void> {
    const account = await rendererSdk.accountApi.getCurrentAccount();
    if (account) await this.bind(account);
  }

  signOut(): Promise<void> {
    return rendererSdk.accountApi.logout(this.user.account);
  }

  nextNotice(action: string, client = this.user.messageClient): Promise<EventMessageEntity["data"]> {
    return new Promise((resolve) => {
      const stop = client.on(action, ({ data }) => {
        stop();
        resolve(data);
      });
    });
  }

  /** Asks for a full sync, and gives its end notice once the page's own records have followed. */
  async sync(): Promise<EventMessageEntity["data"]> {
    const ended = this.nextNotice(Action.User.SyncStart).then(() => this.nextNotice(Action.User.SyncEnd));
    this.user.sync();
    const data = await ended;
    await this.user.kbApi.getPersonalKb();
    return data;
  }

  private async bind(account: AccountEntity): Promise<void> {
    this.user = rendererSdk.getUserService(account);
    this.kb = await this.user.getPersonalKbService();
  }
}

declare global {
  const client: DataLayerClient;
}

startSyncWorker();
const pageClient = new DataLayerClient();
Object.assign(window, { client: pageClient });

// A browser without a debugger can't be told anything, so its address says whom to sign in.
const given = new URLSearchParams(location.hash.slice(1));
const userId = given.get("userId");
if (userId) void pageClient.signIn(userId, given.get("password") ?? "").then(() => pageClient.user.sync());
