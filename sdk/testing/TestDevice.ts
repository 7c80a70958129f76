import type { AccountEntity } from "../account/AccountEntity.ts";
import type { Container } from "../core/Container.ts";
import type { ContainerHelper } from "../core/ContainerHelper.ts";
import { GuidTools } from "../core/GuidTools.ts";
import type { KbServices } from "../KbServices.ts";
import { createRendererSdk, type RendererSdk } from "../rendererSdk.ts";
import type { UserServices } from "../UserServices.ts";
import { testControl } from "./testControl.ts";
import { TestMachine } from "./TestMachine.ts";

export interface TestLogin {
  serverUrl: string;
  userId: string;
  password: string;
}

/** A page with a signed-in user, on a machine of its own, talking to the real server. No worker runs. */
export class TestDevice {
  constructor(
    readonly machine: TestMachine,
    readonly login: TestLogin,
    readonly context: ContainerHelper,
    readonly sdk: RendererSdk,
    readonly user: UserServices,
    /** Of the personal knowledge base. */
    readonly kb: KbServices,
  ) {}

  /** The newest record. */
  get account(): AccountEntity {
    return this.context.getAccount() ?? this.user.account;
  }

  get kbGuid(): string {
    return this.kb.kb.kbGuid;
  }

  /** Of the personal knowledge base. */
  get container(): Container {
    return this.context.getKbContainer(this.account, this.kb.kb);
  }

  get userContainer(): Container {
    return this.context.getUserContainer(this.account);
  }

  /** The same user on a new machine. */
  signInElsewhere(): Promise<TestDevice> {
    return signIn(this.login);
  }

  /** A new page on this machine, as after a restart. It needs no network. */
  reopen(): Promise<TestDevice> {
    return openPage(this.machine, this.login, ({ accountApi }) => accountApi.getCurrentAccount());
  }

  /** Records that the account and its knowledge bases have been synced, so that reads are local and edits allowed. */
  async markSynced(): Promise<void> {
    const now = Date.now();
    const kbs = this.userContainer.get("kb.service");
    for (const { kbGuid } of await kbs.getKbs()) await kbs.updateKb(kbGuid, { lastSync: now });
    await this.context.getAccountService().updateAccount(this.account.userGuid, { lastAsSync: now, lastSync: now });
  }

  /** A test control of the server, for this user. */
  control<Result = unknown>(name: string, body: object = {}): Promise<Result> {
    return testControl(this.login.serverUrl, name, { userId: this.login.userId, ...body });
  }
}

/** A user that no other test knows. */
function newLogin(serverUrl: string): TestLogin {
  return { serverUrl, userId: `${GuidTools.gen()}@example.com`, password: "correct horse" };
}

export function signUp(serverUrl: string, machine = new TestMachine()): Promise<TestDevice> {
  const login = newLogin(serverUrl);
  const { userId, password } = login;
  return openPage(machine, login, ({ accountApi }) => accountApi.register(userId, password, serverUrl));
}

export function signIn(login: TestLogin, machine = new TestMachine()): Promise<TestDevice> {
  return openPage(machine, login, ({ accountApi }) => accountApi.login(login.userId, login.password, login.serverUrl));
}

async function openPage(
  machine: TestMachine,
  login: TestLogin,
  enter: (sdk: RendererSdk) => Promise<AccountEntity | undefined>,
): Promise<TestDevice> {
  const context = machine.openPage();
  const sdk = createRendererSdk(context);
  const account = await enter(sdk);
  if (!account) throw new Error("nobody is signed in on this machine");
  const user = sdk.getUserService(account);
  await user.kbApi.getKbs();
  return new TestDevice(machine, login, context, sdk, user, await user.getPersonalKbService());
}
