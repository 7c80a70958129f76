import { mountContacts } from "./accounts/contactRoutes.ts";
import { mountPasswordPages } from "./accounts/passwordPages.ts";
import { mountProfile } from "./accounts/profileRoutes.ts";
import { mountSignIn } from "./accounts/signInRoutes.ts";
import type { Router } from "./http/Router.ts";
import { mountMessages } from "./messages/messageRoutes.ts";
import { mountComments } from "./notes/commentRoutes.ts";
import { mountHistory } from "./notes/historyRoutes.ts";
import { mountLabels } from "./notes/labelRoutes.ts";
import { mountNotes } from "./notes/noteRoutes.ts";
import { mountNoteView } from "./pages/noteView.ts";
import { mountPages } from "./pages/pageRoutes.ts";
import type { Services } from "./Services.ts";
import { mountNoteMembers } from "./sharing/memberRoutes.ts";
import { mountNotePage } from "./sharing/notePageRoutes.ts";
import { mountShares } from "./sharing/shareRoutes.ts";
import { mountCerts } from "./teams/certRoutes.ts";
import { mountGroups } from "./teams/groupRoutes.ts";
import { mountInvites } from "./teams/inviteRoutes.ts";
import { mountTeams } from "./teams/teamRoutes.ts";
import { mountVersions } from "./teams/versionRoutes.ts";
import { mountTemplates } from "./templates/templateRoutes.ts";
import { mountTrash } from "./trash/trashRoutes.ts";
import { mountUploads } from "./uploads/uploadRoutes.ts";

/** The routes of the account server, the knowledge server, and the message and share services. */
export function mountRoutes(services: Services, router: Router): void {
  const areas = [
    mountSignIn,
    mountProfile,
    mountContacts,
    mountPasswordPages,
    mountTeams,
    mountGroups,
    mountInvites,
    mountCerts,
    mountVersions,
    mountNotes,
    mountUploads,
    mountLabels,
    mountHistory,
    mountComments,
    mountTrash,
    mountNoteMembers,
    mountShares,
    mountNotePage,
    mountMessages,
    mountTemplates,
    mountPages,
    mountNoteView,
  ];
  for (const mount of areas) mount(services, router);
}
