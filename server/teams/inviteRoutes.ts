import { z } from "zod";
import { ApiError, CODE } from "../http/ApiError.ts";
import { flagField } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import { showingRefusals } from "../pages/Page.ts";
import type { Services } from "../Services.ts";
import { roleField } from "./groupRoutes.ts";
import type { Invite } from "./Invites.ts";
import { invitationPage } from "./joinPages.ts";
import { ROLE } from "./KnowledgeBases.ts";

const INVITES = "/as/groups/invites";
const INVITATION_PAGE = "/wapp/pages/applyJoinGroup";

const terms = z.object({
  userRole: roleField([ROLE.admin, ROLE.super, ROLE.editor, ROLE.author, ROLE.reader]),
  needAdminPermit: flagField,
});
const creation = terms.extend({ kbGuid: z.string() });
const change = terms.extend({ active: flagField, refreshCode: flagField });

/** Invitation links. Only a group's administrators see its link, since the link lets people in. */
export function mountInvites(services: Services, router: Router): void {
  const { sessions, invites, membership } = services;

  function existing(invite: Invite | undefined): Invite {
    if (!invite) throw new ApiError(CODE.noInvite, "The group has no invitation link");
    return invite;
  }

  function record(kbGuid: string): object {
    const invite = existing(invites.find("kbGuid", kbGuid));
    return { ...invite, needAdminPermit: invite.needAdminPermit === 1 };
  }

  router.get(INVITES, (call) => record(membership.administeredGroup(sessions.user(call), call.query("kbGuid")).kbGuid));

  router.post(INVITES, async (call) => {
    const user = sessions.user(call);
    const { kbGuid, userRole, needAdminPermit } = await call.json(creation);
    membership.administeredGroup(user, kbGuid);
    invites.activate(kbGuid, userRole, needAdminPermit);
    return record(kbGuid);
  });

  router.put(`${INVITES}/:id`, async (call) => {
    const user = sessions.user(call);
    const { refreshCode, ...changes } = await call.json(change);
    const invite = existing(invites.find("id", call.param("id")));
    membership.administeredGroup(user, invite.kbGuid);
    invites.update({ ...invite, ...changes });
    // Whoever switches the link on again after a removal gets one that lets everybody in again as its terms say.
    const isReopened = changes.active && !invite.active && invites.isKnownOutside(invite.kbGuid);
    return refreshCode || isReopened ? invites.renewCode(invite.kbGuid) : invite.code;
  });

  const page = showingRefusals((call) => invitationPage(services, call));
  router.get(INVITATION_PAGE, page);
  router.post(INVITATION_PAGE, page);
}
