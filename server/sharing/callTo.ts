import type { User } from "../accounts/Users.ts";
import type { Content } from "../messages/Messages.ts";
import type { Note } from "../notes/Notes.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import { notePagePath } from "./notePageRoutes.ts";

/** Marks a message that opens a link instead of a note. Lists show it as a mention. */
const LINK_MENTION_CODE = 2100;
/** Anybody may have given a line an id of any length, and each device reads all messages. */
const MAX_ID_LENGTH = 64;

/**
 * Sends a message that leads to the note, and there to the block if one is given. Outside its knowledge base a note opens
 * in its web page. The link has no host: each reader knows their own.
 */
export function callTo(
  { kbs, messages }: Pick<Services, "kbs" | "messages">,
  note: Note,
  sender: User | undefined,
  receiver: User,
  content: Content,
  blockId?: unknown,
): void {
  const isOutsider = kbs.role(receiver, note.kbGuid) === ROLE.none;
  const place = typeof blockId === "string" ? { blockId: blockId.slice(0, MAX_ID_LENGTH) } : undefined;
  const more = place ? `&${new URLSearchParams(place).toString()}` : "";
  const link = { code: LINK_MENTION_CODE, link: `${notePagePath(note)}?tokenId={tokenId}${more}` };
  messages.sendAbout(note, sender, receiver, { ...content, note: isOutsider ? link : place });
}
