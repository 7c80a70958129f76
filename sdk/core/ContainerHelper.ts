import type { Dexie } from "dexie";
import type { AccountEntity } from "../account/AccountEntity.ts";
import type { AccountService } from "../account/AccountService.ts";
import type { KbEntity } from "../kb/KbEntity.ts";
import type { SettingsService } from "../settings/SettingsService.ts";
import { Container, type ServiceRegistry } from "./Container.ts";
import { EventMessageEntity } from "./EventMessageEntity.ts";
import type { Platform } from "./Platform.ts";
import { openDatabase } from "./schema.ts";

type RenderCallback = (message: EventMessageEntity) => void;

/**
 * The containers of one page or worker, with its current account and the knowledge-base records that it knows.
 * Contexts share no memory: they meet only in the local databases and through messages.
 */
export class ContainerHelper {
  /** For each expired token the one that replaced it. */
  readonly renewedTokens = new Map<string, string>();
  /** The last one that nothing replaces before the user signs in by hand. */
  refusedToken = "";

  private readonly globalContainer = new Container(this, "global", "orv-global");
  private readonly accountContainer = new Container(this, "account", "orv-account");
  /** User and knowledge-base containers by id. */
  private readonly containers = new Map<string, Container>();
  private readonly kbs = new Map<string, KbEntity>();
  private readonly renderCallbacks = new Set<RenderCallback>();
  private readonly databases = new Map<string, Dexie>();
  private account: AccountEntity | undefined;
  private deviceId: string | undefined;

  constructor(
    readonly platform: Platform,
    readonly registry: ServiceRegistry,
  ) {
    platform.onWorkerMessage((plain) => this.receive(plain));
  }

  getGlobalContainer(): Container {
    return this.globalContainer;
  }

  getAccountContainer(): Container {
    return this.accountContainer;
  }

  /** A new container makes its account the current one; an existing one doesn't. */
  getUserContainer(account: AccountEntity): Container {
    const { userGuid, userId } = account;
    const id = userGuid + userId;
    const known = this.containers.get(id);
    if (known) return known;
    this.setAccount(account);
    return this.setContainer(new Container(this, "as", id, { userGuid, userId }));
  }

  /** A new container remembers the record; an existing one keeps the record that it has. */
  getKbContainer(account: AccountEntity, kb: KbEntity): Container {
    const { userGuid, userId } = account;
    const known = this.containers.get(kb.kbGuid);
    // Two users of a team share the guid of a knowledge base, but not a database.
    if (known?.owner.userGuid === userGuid) return known;
    this.kbs.set(kb.kbGuid, kb);
    return this.setContainer(new Container(this, "ks", kb.kbGuid, { userGuid, userId, kbGuid: kb.kbGuid }));
  }

  getContainer(id: string): Container | undefined {
    return [this.accountContainer, this.globalContainer].find((fixed) => fixed.id === id) ?? this.containers.get(id);
  }

  /** Forgets all that belongs to an account. The services of the dropped containers fail from now on. */
  clear(): void {
    this.containers.clear();
    this.kbs.clear();
    this.renderCallbacks.clear();
    this.renewedTokens.clear();
    this.account = undefined;
    this.deviceId = undefined;
  }

  setAccount(account: AccountEntity | undefined): void {
    this.account = account;
  }

  getAccount(): AccountEntity | undefined {
    return this.account;
  }

  /** Shows the record to every service of that knowledge base. Does nothing while nobody is signed in. */
  setKb(kb: KbEntity): void {
    if (!this.account) return;
    this.getKbContainer(this.account, kb);
    this.kbs.set(kb.kbGuid, kb);
  }

  getKb(kbGuid: string): KbEntity | undefined {
    return this.kbs.get(kbGuid);
  }

  setDeviceId(deviceId: string): void {
    this.deviceId = deviceId;
  }

  getDeviceId(): string | undefined {
    return this.deviceId;
  }

  getAccountService(): AccountService {
    return this.accountContainer.get("account.service");
  }

  /** The settings that belong to the installation, not to a user. */
  getAccountSettings(): SettingsService {
    return this.accountContainer.get("settings.service");
  }

  addRenderClientCallback(callback: RenderCallback): void {
    this.renderCallbacks.add(callback);
  }

  getRenderClientCallbacks(): ReadonlySet<RenderCallback> {
    return this.renderCallbacks;
  }

  /** One connection a database, so that a transaction can span the repositories of several containers. */
  getDatabase(name: string): Dexie {
    const database = this.databases.get(name) ?? openDatabase(name, this.platform);
    this.databases.set(name, database);
    return database;
  }

  /** Ends this context for good, as closing its page does. */
  close(): void {
    this.clear();
    for (const database of this.databases.values()) database.close();
  }

  private setContainer(container: Container): Container {
    this.containers.set(container.id, container);
    return container;
  }

  private receive(plain: unknown): void {
    const message = EventMessageEntity.read(plain);
    // A team's knowledge base has one name for all its members, so the account tells whose notice it is.
    if (!message || message.account.userGuid !== this.account?.userGuid) return;
    for (const callback of this.renderCallbacks) callback(message);
  }
}
