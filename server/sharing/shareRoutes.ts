import { createHash, timingSafeEqual } from "node:crypto";
import { z } from "zod";
import { AttemptLimit } from "../accounts/AttemptLimit.ts";
import { ApiError, CODE } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { Note } from "../notes/Notes.ts";
import { html } from "../pages/Markup.ts";
import { sharedNoteReply } from "../pages/noteView.ts";
import { Page, showingRefusals } from "../pages/Page.ts";
import type { Services } from "../Services.ts";
import { type Share, shareOptions } from "./Shares.ts";

const MAX_WRONG_PASSWORDS = 20;

const shareChange = shareOptions.extend({ kbGuid: z.string(), docGuid: z.string() });

/** Share links, and the page behind one. */
export function mountShares(services: Services, router: Router): void {
  const { sessions, users, access, notes, shares } = services;
  const attempts = new AttemptLimit(MAX_WRONG_PASSWORDS);

  function managedNote(call: Call, { kbGuid, docGuid }: { kbGuid: string; docGuid: string }): Note {
    const user = sessions.user(call);
    const note = access.read(user, kbGuid, docGuid);
    if (!access.canManage(user, note)) throw ApiError.noRight("share this note");
    return note;
  }

  function linkOf(call: Call, note: Note): object {
    const share = shares.of(note);
    if (!share) throw new ApiError(CODE.noShareLink, "The note has no share link");
    const { noteId: _, ...link } = share;
    return { ...link, shareUrl: `${call.origin}/share/s/${share.shareId}` };
  }

  async function admit(call: Call, share: Share): Promise<void> {
    const { fields } = await call.form(0);
    if (share.password) {
      const attemptKey = `${share.shareId} ${call.ip}`;
      attempts.count(attemptKey);
      const isRight = timingSafeEqual(digest(fields.get("linkPassword") ?? ""), digest(share.password));
      if (!isRight) throw new ApiError(CODE.wrongPassword, "Invalid password");
      attempts.forget(attemptKey);
    }
    if (share.friends.length > 0) {
      const user = await users.authenticate(fields.get("userId") ?? "", fields.get("password") ?? "", call.ip);
      const isFriend = share.friends.some((id) => users.find(id)?.userGuid === user.userGuid);
      // With two-step verification a password alone proves nothing.
      if (!isFriend || user.secureLogin) throw ApiError.noRight("read this note");
    }
  }

  function openShare(call: Call): { share: Share; note: Note } {
    const share = shares.get(call.param("shareId"));
    const note = share && notes.byId(share.noteId);
    if (!note || note.trashed || isUsedUp(share)) throw ApiError.missing("This link");
    return { share, note };
  }

  function show(call: Call): Reply {
    const { share, note } = openShare(call);
    shares.countReading(share);
    return sharedNoteReply(services, sharePage(call, share), note);
  }

  router.get("/share/api/shares", (call) =>
    linkOf(call, managedNote(call, { kbGuid: call.query("kbGuid"), docGuid: call.query("docGuid") })),
  );

  router.post("/share/api/shares", async (call) => {
    const change = await call.json(shareChange);
    const note = managedNote(call, change);
    if (note.fields.protected) throw ApiError.invalid("An encrypted note can't be shared");
    shares.save(note, change);
    return linkOf(call, note);
  });

  router.delete("/share/api/shares/:shareId", (call) => {
    sessions.user(call);
    const share = shares.get(call.param("shareId"));
    if (!share) throw new ApiError(CODE.noShareLink, "The link does not exist");
    managedNote(call, notes.byId(share.noteId));
    shares.remove(share);
  });

  router.get(
    "/share/s/:shareId",
    showingRefusals((call) => {
      const { share } = openShare(call);
      return share.password || share.friends.length > 0 ? gate(call, share) : show(call);
    }),
  );

  router.post(
    "/share/s/:shareId",
    showingRefusals(async (call) => {
      const { share } = openShare(call);
      try {
        await admit(call, share);
      } catch (error) {
        if (!(error instanceof ApiError)) throw error;
        return gate(call, share, error, (await call.form(0)).fields.get("userId"));
      }
      return show(call);
    }),
  );
}

function isUsedUp({ expireAt, readCount, readCountLimit }: Share): boolean {
  return Date.now() >= (expireAt ?? Infinity) || readCount >= (readCountLimit ?? Infinity);
}

/** Who has to sign in does so on the page itself, not in a frame. */
function sharePage(call: Call, { friends }: Share): Page {
  return new Page(call, friends.length === 0);
}

function gate(call: Call, share: Share, refusal?: ApiError, typedUserId = ""): Reply {
  const page = sharePage(call, share);
  page.typedUserId = typedUserId;
  const { texts } = page;
  // Firefox fills the account's password into the first field of its kind, unless nobody may write there.
  const linkPassword = html`<input type="password" hidden readonly />
    ${page.field(texts.linkPassword, "linkPassword", "one-time-code")}`;
  const form = html`<form class="card" method="post">
    <h1>${texts.sharedNote}</h1>
    ${share.password !== "" && linkPassword}
    ${share.friends.length > 0 && [page.field(texts.account, "userId", "username"), page.field(texts.password, "password", "current-password")]}
    ${refusal && html`<p class="error" role="alert">${page.explain(refusal)}</p>`}
    <button class="primary">${texts.open}</button>
  </form>`;
  return page.reply(texts.sharedNote, form);
}

function digest(text: string): Buffer {
  return createHash("sha256").update(text).digest();
}
