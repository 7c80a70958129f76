import { Dexie } from "dexie";
import type { Platform } from "./Platform.ts";

const FIRST_TABLES = {
  accounts: "userGuid, emailOrMobile, &kbGuid, current",
  users: "userGuid",
  bizs: "bizGuid",
  kbs: "kbGuid, bizGuid",
  tags: "[kbGuid+tagGuid], kbGuid, [kbGuid+parentGuid], [kbGuid+status]",
  folders: "[kbGuid+location], kbGuid, [kbGuid+parentLocation]",
  docs: "[kbGuid+docGuid], kbGuid, [kbGuid+category], [kbGuid+dataModified], [kbGuid+status], [kbGuid+title]",
  kbVersions: "kbGuid",
  settings: "[userGuid+key]",
  data: "[kbGuid+docGuid+dataId], [kbGuid+docGuid+dataType], [kbGuid+docGuid], [kbGuid+status], kbGuid",
  attachments: "[kbGuid+docGuid+attGuid], kbGuid, [kbGuid+docGuid], [kbGuid+status]",
  deleted: "[kbGuid+deletedGuid], kbGuid",
  favorites: "value, &[guid+type]",
  kbMembers: "[kbGuid+userGuid], &[kbGuid+userId], kbGuid",
  docParams: "[kbGuid+docGuid+name], [kbGuid+docGuid], [kbGuid+status]",
  certs: "userOrBizGuid",
};

export type TableName = Exclude<keyof typeof FIRST_TABLES, "settings"> | "messages" | "settings2";

/** The earliest notes lack some fields, by which lists are sorted and filtered. */
export function withDocDefaults<Row extends object>(doc: Row): Row {
  return { type: "", tags: "", markers: "", params: {}, ...doc };
}

/** Connects to one of our databases, which all have the same tables. Released steps are stored form: only add. */
export function openDatabase(name: string, { indexedDB, IDBKeyRange }: Platform): Dexie {
  const database = new Dexie(name, { indexedDB, IDBKeyRange, cache: "disabled" });
  database.version(1).stores(FIRST_TABLES);
  database.version(2).stores({ messages: "id, status, readStatus, deleteStatus, version" });
  database.version(2.1).stores({ settings2: "key, category", settings: null });
  database.version(2.2).stores({ accounts: "userGuid, &kbGuid, current" });
  database
    .version(3)
    .stores({ docParams: "[kbGuid+docGuid+name], [kbGuid+name], [kbGuid+docGuid], [kbGuid+status], kbGuid" })
    .upgrade((transaction) => transaction.table("kbVersions").toCollection().modify({ paramVersion: 0 }));
  database.version(4).stores({ docs: `${FIRST_TABLES.docs}, [kbGuid+tags]` });
  database.version(5).upgrade((transaction) =>
    transaction
      .table<object>("docs")
      .filter((doc) => !("params" in doc && "markers" in doc))
      .modify((doc) => void Object.assign(doc, withDocDefaults(doc))),
  );
  return database;
}
