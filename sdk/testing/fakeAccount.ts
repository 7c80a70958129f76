import { AccountEntity } from "../account/AccountEntity.ts";
import { KbEntity } from "../kb/KbEntity.ts";

/** An account for tests that talk to no server. Its guid is the name. */
export function fakeAccount(name: string): AccountEntity {
  return AccountEntity.fromPlain({
    userGuid: name,
    userId: `${name}@example.com`,
    displayName: name,
    password: AccountEntity.OrvTokenLoginPassword,
    current: 1,
    serverUrl: "http://accounts.test",
    kbGuid: `${name}-kb`,
    kbServer: "http://personal.test",
    token: `${name}-token`,
    created: 0,
    userState: 1,
    userType: "free",
    endpoint: {},
  });
}

/** A group for such tests. */
export function fakeKb(kbGuid: string, fields: object = {}): KbEntity {
  return KbEntity.fromPlain({
    kbGuid,
    type: "group",
    kbServer: "http://group.test",
    serverGuid: "server",
    ownerGuid: "owner",
    myOrvEmail: "",
    roleState: 1,
    offlineRead: 1,
    created: 0,
    modified: 0,
    ...fields,
  });
}
