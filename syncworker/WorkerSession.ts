import { type AccountEntity, type Container, type ContainerHelper, Extern, OrvSdkError } from "../sdk/index.ts";

/** Whom the worker works for. Only the account database says so: the worker may have slept through any message. */
export class WorkerSession {
  private user: Container | undefined;

  constructor(readonly context: ContainerHelper) {}

  /** The container that the worker last worked in, without a look at the database. */
  get currentUser(): Container | undefined {
    return this.user;
  }

  /** The container of the account that is signed in now. */
  async findUser(): Promise<Container | undefined> {
    const account = await this.context.getAccountService().getCurrentAccount();
    return account && this.enter(account);
  }

  async ensureUser(): Promise<Container> {
    const user = await this.findUser();
    if (!user) throw OrvSdkError.container("no account", Extern.AccountNotMath);
    return user;
  }

  /** Makes the account the current one. All work for another one ends. */
  enter(account: AccountEntity): Container {
    if (this.user && this.user.owner.userGuid !== account.userGuid) this.leave(this.user.owner.userGuid);
    this.context.setAccount(account);
    // Kept when the user id changes: a second container of the same user would bring a second sync loop.
    this.user ??= this.context.getUserContainer(account);
    return this.user;
  }

  /** Ends all work for that user, and does nothing when the worker already serves another one. */
  leave(userGuid: string | undefined): void {
    if (this.user && this.user.owner.userGuid !== userGuid) return;
    this.user = undefined;
    this.context.clear();
  }
}
