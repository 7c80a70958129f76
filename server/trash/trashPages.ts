import { z } from "zod";
import type { User } from "../accounts/Users.ts";
import { ApiError, CODE } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Reply } from "../http/Reply.ts";
import { nameOf } from "../notes/noteFields.ts";
import { html, type Markup } from "../pages/Markup.ts";
import { noteView } from "../pages/noteView.ts";
import { Page } from "../pages/Page.ts";
import type { Services } from "../Services.ts";

/** A page may stay open for longer than the temporary token in its address lasts. */
const TICKET_LIFE_MS = 86_400_000;

const ticketClaims = z.object({ userGuid: z.string(), kbGuid: z.string(), epoch: z.number(), expires: z.number() });

/** One request for a trash page. Its buttons post a form to the page's own address. */
interface Visit {
  page: Page;
  user: User;
  kbGuid: string;
  /** Whether this request has recovered something or deleted it for good. */
  done: "recover" | "delete" | undefined;
  /** The form with the buttons for the object `guid`, or with the question that precedes its deletion. */
  controls: (guid: string, className: string, label: Markup) => Markup;
  /** Tells the application that the trash has changed. */
  report: Markup;
}

/** The page that the application shows in place of a deleted note. */
export async function recycledNotePage(services: Services, call: Call): Promise<Reply> {
  const { page, user, kbGuid, done, controls, report } = await visit(services, call);
  const { texts } = page;
  if (done)
    return page.reply("Orvella", html`${page.notice(done === "recover" ? texts.recovered : texts.deleted)}${report}`);

  const note = services.access.readAlsoInTrash(user, kbGuid, call.query("docGuid"));
  if (!note.trashed) return page.reply(nameOf(note.fields), html`${page.notice(texts.recovered)}${report}`);
  const bar = services.access.canManage(user, note)
    ? controls(note.docGuid, "bar", html`${texts.inTrash}`)
    : html`<div class="bar">${texts.inTrash}</div>`;
  return page.reply(nameOf(note.fields), html`${bar}${noteView(services, page, note)}`);
}

/** The list of a knowledge base's deleted attachments. */
export async function recycledAttachmentsPage(services: Services, call: Call): Promise<Reply> {
  const { page, user, kbGuid, done, controls, report } = await visit(services, call);
  const { deletions, attachments, notes, access } = services;
  const { texts } = page;
  const rows = deletions.recoverable(kbGuid, "attachment").flatMap(({ deletedGuid, created }) => {
    const attachment = attachments.find(kbGuid, deletedGuid);
    if (!attachment) return [];
    const note = notes.byId(attachment.noteId);
    const date = new Date(created).toLocaleDateString(texts.language, { dateStyle: "medium" });
    const label = html`${attachment.fields.name}<br /><small class="faint">${nameOf(note.fields)} · ${date}</small>`;
    return access.canManage(user, note)
      ? controls(deletedGuid, "row", label)
      : html`<div class="row"><span>${label}</span></div>`;
  });
  const list = rows.length > 0 ? rows : page.notice(texts.noDeletedAttachments);
  return page.reply(
    texts.deletedAttachments,
    html`<h1 class="heading">${texts.deletedAttachments}</h1>
      ${list}${done && report}`,
  );
}

async function visit(services: Services, call: Call): Promise<Visit> {
  const { sessions, kbs, trash, signer } = services;
  const page = new Page(call);
  const kbGuid = call.query("kbGuid");
  const form = call.method === "POST" ? (await call.form(0)).fields : undefined;
  const user = form
    ? ticketHolder(services, form.get("ticket") ?? "", kbGuid)
    : sessions.byToken(call.query("tokenId"), "temporary").user;
  kbs.require(user, kbGuid);

  const [action, actedOn = ""] = [form?.get("action"), form?.get("guid")];
  if (action === "recover") trash.recover(user, kbGuid, [actedOn]);
  if (action === "delete") trash.deleteForGood(user, kbGuid, [actedOn]);

  const claims = { userGuid: user.userGuid, kbGuid, epoch: user.noteTokenEpoch, expires: Date.now() + TICKET_LIFE_MS };
  const ticket = signer.sign("trash", claims);
  const { texts } = page;
  const controls: Visit["controls"] = (guid, className, label) => {
    const content =
      action === "ask" && guid === actedOn
        ? html`<span role="alert">${texts.confirmDelete}</span>
            <button name="action" value="cancel" autofocus>${texts.cancel}</button>
            <button name="action" value="delete" class="danger">${texts.deleteForGood}</button>`
        : html`<span>${label}</span>
            <button name="action" value="recover" class="primary">${texts.recover}</button>
            <button name="action" value="ask">${texts.deleteForGood}</button>`;
    return html`<form method="post" class="${className}">
      <input type="hidden" name="ticket" value="${ticket}" /><input type="hidden" name="guid" value="${guid}" />
      ${content}
    </form>`;
  };

  const extra = new URLSearchParams(call.query("a"));
  const frameKey = extra.get("frameKey") ?? call.query("frameKey");
  const message = { type: "ForceClientSync", frameKey, data: { params: { from: "recycleBin" } } };
  const report = page.post(message, extra.get("origin") ?? call.origin);
  return {
    page,
    user,
    kbGuid,
    done: action === "recover" || action === "delete" ? action : undefined,
    controls,
    report,
  };
}

function ticketHolder({ signer, users }: Services, ticket: string, kbGuid: string): User {
  const { data: claims } = ticketClaims.safeParse(signer.verify("trash", ticket));
  const user = claims?.kbGuid === kbGuid && claims.expires > Date.now() ? users.get(claims.userGuid) : undefined;
  if (!user || user.noteTokenEpoch !== claims?.epoch) throw new ApiError(CODE.tokenExpired, "The page has expired");
  return user;
}
