import { AccountApi } from "./account/AccountApi.ts";
import type { AccountEntity } from "./account/AccountEntity.ts";
import { ContainerHelper } from "./core/ContainerHelper.ts";
import { PagePlatform } from "./core/PagePlatform.ts";
import { sdkServiceRegistry } from "./sdkServiceRegistry.ts";
import { getUserService, type UserServices } from "./UserServices.ts";

/** A page's way to the data: sign in with `accountApi`, then take that user's services. */
export interface RendererSdk {
  readonly accountApi: AccountApi;
  getUserService(account: AccountEntity): UserServices;
}

export function createRendererSdk(context: ContainerHelper): RendererSdk {
  return {
    accountApi: context.getAccountContainer().get(AccountApi),
    getUserService: (account) => getUserService(context, account),
  };
}

/** This page's containers. Services never import it: they use the context that they were built in. */
export const containerHelper = /* @__PURE__ */ new ContainerHelper(
  /* @__PURE__ */ new PagePlatform(),
  sdkServiceRegistry,
);

export const rendererSdk = /* @__PURE__ */ createRendererSdk(containerHelper);
