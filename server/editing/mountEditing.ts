import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import { mountImportRoutes } from "../imports/importRoutes.ts";
import type { Services } from "../Services.ts";
import { Admission, noteOf } from "./Admission.ts";
import { mountCopyRoutes } from "./copyRoutes.ts";
import { EditingService } from "./EditingService.ts";
import { EditorRoutes, NOTE_PATH } from "./EditorRoutes.ts";
import { mountResourceRoutes } from "./resourceRoutes.ts";
import { Resources } from "./Resources.ts";
import { serveSockets } from "./serveSockets.ts";
import { mountVersionRoutes } from "./versionRoutes.ts";

const TIDY_MS = 60_000;

interface Editing {
  close(): Promise<void>;
}

/** Starts the editing service over the server's database and hands its documents to the rest of the server. */
export function provideDocuments(services: Services): { service: EditingService; resources: Resources } {
  const { db, noteTokens, texts, users } = services;
  const service = new EditingService({
    db,
    verify: (token, { kbGuid, docGuid }) => noteTokens.verify(token, kbGuid, docGuid),
    onChanged: ({ kbGuid, docGuid }) => texts.documentChanged(kbGuid, docGuid),
  });
  const resources = new Resources(db);
  services.files.keep("SELECT hash FROM editorResources");
  services.documents.provide({
    has: (kbGuid, docGuid) => service.storage.has({ kbGuid, docGuid }),
    read: (kbGuid, docGuid) => service.storage.read({ kbGuid, docGuid }).data,
    lastChange: (kbGuid, docGuid) => service.storage.lastChange({ kbGuid, docGuid }),
    boxAuthors: (kbGuid, docGuid, type, boxIds) => service.storage.boxAuthors({ kbGuid, docGuid }, type, boxIds),
    async create(kbGuid, docGuid, data, userId, sourceGuid) {
      if (sourceGuid) resources.copy({ kbGuid, docGuid: sourceGuid }, { kbGuid, docGuid });
      service.replace({ kbGuid, docGuid }, data, { userId, displayName: users.get(userId)?.displayName ?? "" });
    },
    remove(kbGuid, docGuid) {
      service.remove({ kbGuid, docGuid });
      resources.remove({ kbGuid, docGuid });
    },
  });
  return { service, resources };
}

/** Serves the editing service under "/editor/". */
export function mountEditing(services: Services, router: Router): Editing {
  const { service, resources } = provideDocuments(services);
  const admission = new Admission(services);
  const routes = new EditorRoutes(router, admission);

  routes.get("/auth", ({ call, grant }) => {
    const { resourceToken, cookie } = admission.signIn(call, grant);
    return Reply.json({ read: resourceToken }).header("set-cookie", cookie);
  });
  router.get(`${NOTE_PATH}/logout`, (call) => Reply.json({}).header("set-cookie", admission.signOut(call)));
  // Up to which version the note is the caller's alone; 0 when somebody else may write in it, or ever has.
  router.get("/ks/note/:kbGuid/:docGuid/own_version", (call) => {
    const { sessions, access } = services;
    const [user, note] = [sessions.user(call), noteOf(call)];
    const isOwn = access.isOnlyWriter(user, note.kbGuid, note.docGuid);
    return isOwn && !service.storage.hasOtherAuthors(note, user.userGuid) ? service.storage.latest(note) : 0;
  });
  mountImportRoutes(services, router, routes, service, resources);
  mountVersionRoutes(routes, service);
  mountResourceRoutes(router, routes, admission, resources, services.files);
  mountCopyRoutes(services, router, service, resources);
  const cutSockets = serveSockets(router, service, services.log);
  services.rights.listen((userGuid) => service.checkGrants(userGuid));

  const stopping = new AbortController();
  let tidying = Promise.resolve();
  const tidy = async () => {
    admission.dropExpired();
    await service.versions.cutQuietDocs();
    await service.versions.packQuietDocs(Date.now(), stopping.signal);
  };
  const tidyTimer = setInterval(() => {
    tidying = tidying.then(tidy).catch((error: unknown) => services.log.error("cutting versions failed", error));
  }, TIDY_MS);

  return {
    async close() {
      clearInterval(tidyTimer);
      stopping.abort();
      cutSockets();
      await tidying;
      await service.close();
    },
  };
}
