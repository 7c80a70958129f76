// The pages on somebody's way into a group: the invitation, the administrator's decision, and the welcome.
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Reply } from "../http/Reply.ts";
import { html, type Markup } from "../pages/Markup.ts";
import { Page } from "../pages/Page.ts";
import { signInFields, signInVisitor } from "../pages/signInVisitor.ts";
import type { Services } from "../Services.ts";
import { type Kb, ROLE } from "./KnowledgeBases.ts";

function groupCard({ teams }: Services, page: Page, kb: Kb, content: Markup): Reply {
  const team = kb.bizGuid ? teams.get(kb.bizGuid) : undefined;
  const card = html`<form class="card" method="post">
    <div>
      ${team && html`<p class="faint">${team.name}</p>`}
      <h1>${kb.name}</h1>
    </div>
    ${content}
  </form>`;
  return page.reply(kb.name, card);
}

function outcome(text: string): Markup {
  return html`<p role="status">${text}</p>`;
}

function visitor({ sessions }: Services, call: Call): User {
  return sessions.byToken(call.query("tokenId"), "temporary").user;
}

/** Where an invitation link leads. */
export async function invitationPage(services: Services, call: Call): Promise<Reply> {
  const { users, kbs, invites, membership } = services;
  const page = new Page(call);
  const { texts } = page;
  const user = call.method === "POST" ? await signInVisitor(users, call, page) : undefined;
  const invite = invites.find("code", call.query("code"));
  if (!invite?.active) return page.reply("Orvella", page.notice(texts.invitationEnded), 404);

  const content =
    typeof user === "object"
      ? outcome(texts[membership.follow(invite, user)])
      : html`<p>${texts.invited}</p>
          ${signInFields(page, invite.needAdminPermit ? texts.askToJoin : texts.join, user)}`;
  return groupCard(services, page, kbs.ensure(invite.kbGuid), content);
}

/** Where an administrator's message of a request leads. */
export async function joinRequestPage(services: Services, call: Call): Promise<Reply> {
  const { users, kbs, invites, membership } = services;
  const decision = call.method === "POST" ? (await call.form(0)).fields.get("decision") : undefined;
  const admin = visitor(services, call);
  const kb = membership.administeredGroup(admin, call.query("kb_guid"));
  const applicant = users.findById(call.query("sender_id"));
  const page = new Page(call);
  const { texts } = page;
  const reply = (content: Markup) => groupCard(services, page, kb, content);

  const role = applicant && invites.requestedRole(kb.kbGuid, applicant.userGuid);
  if (!applicant || role === undefined) {
    const isMember = applicant && kbs.role(applicant, kb.kbGuid) !== ROLE.none;
    return reply(outcome(isMember ? texts.requestAgreed : texts.requestGone));
  }
  if (decision === "agree") {
    membership.setRole(admin, kb, applicant, role);
    return reply(outcome(texts.requestAgreed));
  }
  if (decision === "reject") {
    invites.removeRequest(kb.kbGuid, applicant.userGuid);
    return reply(outcome(texts.requestRejected));
  }
  return reply(
    html`<p>
        ${texts.asksToJoin}<br /><strong><bdi>${applicant.displayName}</bdi></strong> (${applicant.userId})
      </p>
      <button class="primary" name="decision" value="agree">${texts.agree}</button>
      <button name="decision" value="reject">${texts.reject}</button>`,
  );
}

/** Where a newcomer's message leads. */
export function welcomePage(services: Services, call: Call): Reply {
  const user = visitor(services, call);
  const kb = services.kbs.get(call.query("kb_guid"));
  if (!kb || services.kbs.role(user, kb.kbGuid) === ROLE.none) throw ApiError.missing("The group");
  const page = new Page(call);
  return groupCard(services, page, kb, outcome(page.texts.joined));
}
