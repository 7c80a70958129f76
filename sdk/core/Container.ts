import type { ContainerHelper } from "./ContainerHelper.ts";
import type { Services } from "./Services.ts";

/** "account" is the account list, "as" a user, "ks" a knowledge base. */
export type ContainerType = "global" | "account" | "as" | "ks";
type ServiceClass<T> = new (container: Container) => T;
export type ServiceRegistry = { readonly [Id in keyof Services]: ServiceClass<Services[Id]> };

/** Whom a container works for. */
interface ContainerOwner {
  userGuid?: string;
  userId?: string;
  kbGuid?: string;
}

/** A scope that builds each service on first request and then keeps it. */
export class Container {
  private readonly instances = new Map<ServiceClass<unknown>, unknown>();

  constructor(
    readonly context: ContainerHelper,
    readonly type: ContainerType,
    readonly id: string,
    readonly owner: ContainerOwner = {},
  ) {}

  get<Id extends keyof Services>(id: Id): Services[Id];
  get<T>(serviceClass: ServiceClass<T>): T;
  get(wanted: keyof Services | ServiceClass<unknown>): unknown {
    const serviceClass = typeof wanted === "string" ? this.context.registry[wanted] : wanted;
    if (!this.instances.has(serviceClass)) this.instances.set(serviceClass, new serviceClass(this));
    return this.instances.get(serviceClass);
  }
}
