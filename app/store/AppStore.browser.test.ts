import { autorun } from "mobx";
import { expect, inject, onTestFinished, test, vi } from "vitest";
import { type MessageData, OrvSdkError, rendererSdk } from "../../sdk/index.ts";
import "../testing/renderPage.tsx";
import { AppStore } from "./AppStore.ts";
import { addMainProcessEventListener } from "./eventBus.ts";
import { buildUrlFromEndpointsWithToken, buildUrlWithoutToken } from "./serverPageUrls.ts";
import { WHOLE_SYNC } from "./slices/SyncSlice.ts";
import { getAppStore } from "./useAppStore.ts";

async function bindNewUser(store = new AppStore()): Promise<AppStore> {
  const account = await rendererSdk.accountApi.register(
    `${crypto.randomUUID()}@example.com`,
    "secret-1",
    inject("serverUrl"),
  );
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  return store;
}

function notify(store: AppStore, action: string, data: MessageData = {}): Promise<void> {
  const { messageClient, account } = store.requireUser();
  return messageClient.send2renderer(action, account.userGuid, data);
}

/** What a window that starts now would show. */
async function restarted(store: AppStore): Promise<AppStore> {
  await store.requireSettings().all();
  const next = new AppStore();
  await next.setCurrentUser(rendererSdk.getUserService(store.requireUser().account));
  next.sync.stopKeepAliveTimer();
  return next;
}

test("display settings survive a restart, and of a burst the last value wins", async () => {
  const store = await bindNewUser();
  expect(await store.requireUser().settingsApi.get("noteList.showAbstract")).toBeUndefined();
  const { display } = store;
  for (const width of [200, 260, 300, 200]) display.setLeftPaneSize(width);
  display.setEditorStyle({ textFontSize: 18 });
  display.setCloseAutoUpdateNotify(true);
  display.setFilterMarkers(["Red", "Blue"]);
  display.setTheme("dark", true);

  expect((await restarted(store)).display).toMatchObject({
    leftPaneSize: 200,
    editorStyle: { textFontSize: 18, paragraphSpacing: 16, editorWidth: "1024px", textIndent: 0 },
    filterMarkers: ["Red", "Blue"],
    theme: "auto",
  });
  expect(await store.requireUser().settingsApi.get("autoUpate.closeNotify")).toBe("1");
});

test("a window begins in the theme of whoever was here last", async () => {
  const store = await bindNewUser();
  store.display.setTheme("dark");
  expect(new AppStore().display.theme).toBe("dark");
  expect((await bindNewUser()).display.theme).toBe("auto");
  expect(new AppStore().display.theme).toBe("auto");
});

test("damaged settings give their defaults instead of locking the user out", async () => {
  const store = await bindNewUser();
  const stored = {
    "system.editorStyle": "{oops",
    "security.appLock": "7",
    "mainPage.leftPaneSize": "260px",
    doubleClickEditing: "true",
  };
  for (const [key, text] of Object.entries(stored)) await store.requireSettings().set(key, text);
  expect((await restarted(store)).display).toMatchObject({
    editorStyle: { textFontSize: 15 },
    appLockData: { open: false, timer: 5 },
    leftPaneSize: 260,
    doubleClickEditing: false,
  });
});

test("the same user bound again keeps the certificate passwords; the next user inherits nothing", async () => {
  const store = await bindNewUser();
  store.setCertPassword("kb", "hidden");
  store.display.setEditorStyle({ textFontSize: 20 });
  store.favoriteList.setFavoriteNotesSet(new Set(["note"]));
  await store.setCurrentUser(rendererSdk.getUserService(store.requireUser().account));
  expect(store.getCertPassword("kb")).toBe("hidden");

  store.clear();
  await bindNewUser(store);
  expect(store.getCertPassword("kb")).toBeUndefined();
  expect(store.favoriteList.getFavoriteNotesSet().size).toBe(0);
  expect(store.display.editorStyle.textFontSize).toBe(15);
  expect(store.isPersonalKb).toBe(true);
});

test("the sync state follows the worker's notices", async () => {
  const store = await bindNewUser();
  const { sync } = store;
  const progress = () => sync.currentSyncStatus.get(WHOLE_SYNC)?.progress;
  const err = { code: 600, msg: "down", extern: "", server: false };

  await notify(store, "syncStart");
  await notify(store, "syncProgress", { progress: 70 });
  await notify(store, "syncKbProgress", { kbGuid: "group", progress: 90 });
  expect([sync.isSyncing(), progress()]).toEqual([true, 35]);
  await notify(store, "syncKbProgress", { kbGuid: store.requireKb().kb.kbGuid, progress: 40 });
  expect(progress()).toBe(70);

  await notify(store, "syncEnd", { err });
  expect(sync.currentSyncStatus.get(WHOLE_SYNC)?.error?.data.err).toEqual(err);
  expect([sync.isSyncing(), sync.lastSync]).toEqual([false, 0]);

  await notify(store, "syncOneKbStart", { kbGuid: "group" });
  expect(sync.isSyncing()).toBe(true);
  await notify(store, "syncOneKbEnd", { kbGuid: "group", progress: 30, err });
  expect(sync.currentSyncingSingleKbStatus).toMatchObject({ progress: 30, done: true });

  await notify(store, "syncEnd");
  expect(sync.lastSync).toBeGreaterThan(0);
  await expect.poll(() => store.favoriteList.favoriteNotesSet).not.toBeNull();
});

test("a full sync is asked for also while that of a written note's knowledge base runs", async () => {
  const store = await bindNewUser();
  const ask = vi.spyOn(store.requireUser(), "sync").mockReturnValue();
  await notify(store, "syncOneKbStart", { kbGuid: store.requireKb().kb.kbGuid });
  store.sync.request();
  expect(ask).toHaveBeenCalledOnce();

  await notify(store, "syncStart");
  store.sync.request();
  expect(ask).toHaveBeenCalledOnce();
});

test("a note that could not be sent is named until a sync has sent it", async () => {
  const store = await bindNewUser();
  const err = { code: 403, msg: "too large", extern: "", server: true };
  const kbGuid = "group";
  const named = () => [...store.sync.refusals.keys()];
  const refuse = (...docGuids: string[]) =>
    Promise.all(docGuids.map((docGuid) => notify(store, "syncError", { err, kbGuid, docGuid })));

  await notify(store, "syncStart");
  await refuse("film", "book");
  await notify(store, "syncEnd");
  await notify(store, "syncStart");
  expect(named()).toEqual(["film", "book"]);
  await refuse("film");
  await notify(store, "syncKbEnd", { kbGuid, err });
  await notify(store, "syncEnd");
  expect(named()).toEqual(["film", "book"]);

  await notify(store, "syncStart");
  await refuse("film");
  await notify(store, "syncKbEnd", { kbGuid });
  await notify(store, "syncEnd");
  expect(named()).toEqual(["film"]);
  await notify(store, "syncOneKbStart", { kbGuid: "another" });
  await notify(store, "syncStart");
  await notify(store, "syncOneKbEnd", { kbGuid: "another" });
  expect(named()).toEqual(["film"]);
  await notify(store, "syncError", { err, kbGuid, title: "a tag" });
  expect(named()).toEqual(["film", "a tag"]);
  await notify(store, "syncOneKbStart", { kbGuid });
  await notify(store, "syncOneKbEnd", { kbGuid });
  expect(named()).toEqual([]);
});

test("a sync that fails because the user is signing out doesn't sign out a second time", async () => {
  const store = await bindNewUser();
  const logout = vi.spyOn(rendererSdk.accountApi, "logout").mockReturnValue(new Promise(() => {}));
  onTestFinished(() => logout.mockRestore());
  const err = { code: OrvSdkError.ServerCode.Password, msg: "Please sign in again", extern: "", server: true };
  void store.logout();
  await notify(store, "syncEnd", { err });
  expect(logout).toHaveBeenCalledOnce();

  await notify(await bindNewUser(store), "syncEnd", { err });
  await expect.poll(() => logout.mock.calls.length).toBe(2);
});

test("observers see the account that the worker has renewed", async () => {
  const store = await bindNewUser();
  let shown: string | undefined;
  onTestFinished(autorun(() => (shown = store.user?.account.displayName)));
  await store.requireUser().userApi.updateInfo({ displayName: "Ann" });
  await notify(store, "updateAccount");
  await expect.poll(() => shown).toBe("Ann");
});

test("addresses of server pages carry their values encoded, and the token in `tokenId` only", async () => {
  const { account } = (await bindNewUser(getAppStore())).requireUser();
  const command = new URL(buildUrlWithoutToken("recycle_bin_note", { kbGuid: "a&b" }, { origin: "http://x/?y=1" }));
  expect(command.searchParams.get("kbGuid")).toBe("a&b");
  expect(new URLSearchParams(command.searchParams.get("a") ?? "").get("origin")).toBe("http://x/?y=1");

  account.endpoint = { page: "http://x/?a={id}&b={id}&token={token}&c={unknown}" };
  expect(await buildUrlFromEndpointsWithToken("page", { id: "$& 1" })).toMatch(
    /^http:\/\/x\/\?a=%24%26%201&b=%24%26%201&token=&c=\{unknown\}&origin=http[^&]+&tokenId=.+$/,
  );
});

test("only the page's own window speaks for the main process", async () => {
  const listener = vi.fn();
  onTestFinished(addMainProcessEventListener("menuItemClicked", listener));
  const frame = document.body.appendChild(document.createElement("iframe"));
  onTestFinished(() => frame.remove());
  const message = (id: string) => ({ type: "MESSAGE_FROM_MAIN", event: "menuItemClicked", args: [id] });
  window.dispatchEvent(new MessageEvent("message", { data: message("forged"), source: frame.contentWindow }));
  window.postMessage(message("real"), location.origin);
  await expect.poll(() => listener.mock.calls).toEqual([["real"]]);
});
