import type { AccountEntity } from "../account/AccountEntity.ts";
import type { KbEntity } from "../kb/KbEntity.ts";
import type { Container, ContainerType } from "./Container.ts";
import type { ContainerHelper } from "./ContainerHelper.ts";
import { Extern, OrvSdkError } from "./OrvSdkError.ts";

/**
 * Base of the services. It tells them whose container they live in, and fails with "AccountNotMatch" once that user
 * has signed out or another one is current: this is how all work of a former account comes to an end.
 */
export abstract class BaseInjectClass {
  constructor(protected readonly container: Container) {}

  protected get context(): ContainerHelper {
    return this.container.context;
  }

  protected get containerType(): ContainerType {
    return this.container.type;
  }

  protected get containerId(): string {
    return this.container.id;
  }

  /** The newest record of this container's user, so always with the newest token. */
  protected get account(): AccountEntity {
    return this.checkAccount();
  }

  /** @throws OrvSdkError "AccountNotMatch" when this container's user is no longer signed in here. */
  protected checkAccount(): AccountEntity {
    const { id, owner } = this.container;
    const account = this.context.getAccount();
    if (account && owner.userGuid && owner.userGuid !== account.userGuid) {
      const msg = `account not match, current: ${account.userGuid}, cache: ${owner.userGuid} in ${id}`;
      throw OrvSdkError.container(msg, Extern.AccountNotMath);
    }
    // A container from before a sign-out stays dead when the same user comes back, or two sync loops would run.
    if (!account || this.context.getContainer(id) !== this.container) {
      throw OrvSdkError.container(`no account in ${id}`, Extern.AccountNotMath);
    }
    return account;
  }

  protected get userGuid(): string {
    return this.identity("userGuid");
  }

  protected get userId(): string {
    return this.identity("userId");
  }

  protected get kbGuid(): string {
    const { kbGuid } = this.container.owner;
    if (!kbGuid) throw OrvSdkError.container(`no value for kb key in ${this.containerId}`);
    return kbGuid;
  }

  /** The newest record of this container's knowledge base. */
  protected get kb(): KbEntity {
    this.checkAccount();
    const kb = this.context.getKb(this.kbGuid);
    if (!kb) throw OrvSdkError.container(`no kb: ${this.kbGuid} in ${this.containerId}`);
    return kb;
  }

  protected get userContainer(): Container {
    return this.context.getUserContainer(this.account);
  }

  private identity(key: "userGuid" | "userId"): string {
    const value = this.container.owner[key] ?? this.context.getAccount()?.[key];
    if (!value) throw OrvSdkError.container(`no value for account key in ${this.containerId}`);
    return value;
  }
}
