import { expect, test, vi } from "vitest";
import { CODE } from "./http/ApiError.ts";
import { Router } from "./http/Router.ts";
import { TestNote } from "./testing/TestNote.ts";
import { TestServer } from "./testing/TestServer.ts";

/** For whoever has no session yet, or needs none. Each checks what it must by itself. */
const OPEN_ROUTES = [
  // Signing in and out, and what is asked before that.
  "GET /as/user/login/auto",
  "GET /as/user/logout",
  "POST /as/user/register",
  "POST /as/user/login",
  "POST /as/user/device/captcha",
  "POST /as/user/device",
  "GET /editor/:kbGuid/:docGuid/logout",
  // Pictures of people, which pages load without a header.
  "GET /as/user/avatar/:userGuid",
  // Pages, which ask visitors to sign in where they must.
  "GET /api/",
  "POST /api/",
  "GET /login",
  "GET /pages/go",
  "GET /terms",
  "GET /privacy",
  "GET /private-server",
  "GET /as/thirdparty/go/bind",
  "GET /wapp/pages/applyJoinGroup",
  // Their address is the permission.
  "GET /share/s/:shareId",
  "POST /share/s/:shareId",
  "GET /view/:ticket/index.html",
  "GET /view/:ticket/index_files/:name",
  // For a note's web page, which has a token for the note alone.
  "POST /share-plus/note/:kbGuid/:docGuid/written",
  // For notes that are public.
  "GET /share-plus/note/:kbGuid/:docGuid/resources/:name",
];

/** Where the body is read before the session is. */
const BODIES: Record<string, object> = {
  "POST /as/users/verify_mobile": { mobile: "13800000000", captcha: "1" },
  "POST /ks/tag/upload/:kbGuid": [],
  "POST /ks/param/upload/:kbGuid": [],
  "POST /ks/deleted/upload/:kbGuid": [],
  "POST /ks/comment/add/:kbGuid/:docGuid": { body: "text" },
  "POST /ks/note/:kbGuid/:docGuid/members": { permission: "r", members: [] },
  "POST /ks/note/:kbGuid/:docGuid/members/update": { permission: "r", members: [] },
  "POST /ks/note/:kbGuid/:docGuid/members/delete": [],
  "POST /ks/note/:kbGuid/:docGuid/members/messages": { messageType: 0, receiverIds: [] },
  "POST /ks/history/revert/:kbGuid/:docGuid": { revertVersion: 1 },
  "POST /share/api/shares": { kbGuid: "1", docGuid: "1" },
  "PUT /as/biz/transfer": { receiverUserId: "b@example.com" },
};

test("every route refuses those without a session, but for a few that are named here", async () => {
  const methods = (["get", "post", "put", "delete"] as const).map((name) => ({
    name,
    spy: vi.spyOn(Router.prototype, name),
  }));
  const server = await TestServer.start({ testControls: false });
  try {
    const ann = await server.signUp();
    const { kbGuid, docGuid } = await TestNote.create(ann);
    const open: string[] = [];
    for (const { name, spy } of methods) {
      for (const [pattern] of spy.mock.calls) {
        const route = `${name.toUpperCase()} ${pattern}`;
        // Of things that exist, so that nothing else can be the reason.
        const known: Record<string, string> = { kbGuid, docGuid, userGuid: ann.userGuid };
        const path = pattern.replace(/:(\w+)/g, (_, key: string) => known[key] ?? "1");
        const hasBody = name === "post" || name === "put";
        const answer = await server.visitor.fetch(
          name.toUpperCase(),
          path,
          hasBody ? (BODIES[route] ?? {}) : undefined,
        );
        const text = await answer.text();
        const isRefused = answer.status === 403 || text.startsWith(`{"returnCode":${CODE.tokenExpired},`);
        if (!isRefused) open.push(OPEN_ROUTES.includes(route) ? route : `${route}: ${text.slice(0, 200)}`);
      }
    }
    expect(open.toSorted()).toEqual(OPEN_ROUTES.toSorted());
  } finally {
    await server.close();
    vi.restoreAllMocks();
  }
});
