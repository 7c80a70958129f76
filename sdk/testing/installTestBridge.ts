import { rsaDecrypt, rsaEncrypt, rsaGenerate } from "../../base/index.ts";
import type { BridgeCrypto } from "../../main/bridge/index.ts";
import { findBridge } from "../core/findBridge.ts";

/** Gives tests that run outside the desktop shell the one part of the bridge that the data layer uses. */
export function installTestBridge(): void {
  if (!findBridge()?.crypto) Object.assign(globalThis, { orvApp: { ...findBridge(), crypto: bridgeCrypto } });
}

const credentialKey = crypto.getRandomValues(new Uint8Array(32));

const bridgeCrypto: BridgeCrypto = {
  getCredentialKey: async () => credentialKey,
  rsaGenerate,
  rsaEncrypt: async (data, key) => rsaEncrypt(data, key),
  rsaDecrypt: async (data, key) => rsaDecrypt(data, key),
};
