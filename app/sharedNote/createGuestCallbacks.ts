import { debounce, partition } from "es-toolkit";
import type { Editor, EditorCallbacks } from "../../brindle/index.ts";
import { findMembers, isNameOf } from "../viewers/editor/mentions/findMembers.ts";

/** Somebody who works on the note too. */
export interface Person {
  userGuid: string;
  name: string;
}

interface Mention {
  boxId: string;
  receiverId: string;
  inComment: boolean;
}

/** As in the application: a slip can be taken back before anybody hears of it. */
const REPORT_DELAY_MS = 4000;

export function avatarOf(userGuid: string): string {
  return `${location.origin}/as/user/avatar/${userGuid}`;
}

/**
 * What the application does around its editor, for a note's web page: it offers people for "@", and reports what was
 * written, so that the note's record gets a new date and those who are mentioned get a message.
 */
export function createGuestCallbacks(people: readonly Person[]): EditorCallbacks {
  const members = people.map(({ userGuid, name }) => ({ userGuid, alias: name, pinyin: "", userId: "" }));
  let untold: Mention[] = [];
  let hasWritten = false;

  const report = debounce(async (editor: Editor) => {
    const stored = JSON.stringify(editor.data());
    const [mentions, others] = partition(untold, ({ boxId }) => stored.includes(`"${boxId}"`));
    untold = others;
    hasWritten = false;
    const headers = { [window.Brindle.TOKEN_HEADER_KEY]: editor.auth.token };
    const body = JSON.stringify({ mentions });
    try {
      await fetch(`${location.pathname}/written`, { method: "POST", headers, body, keepalive: true });
    } catch {
      // The network went right after the text had gone up.
      untold.push(...mentions);
      addEventListener("online", () => report(editor), { once: true });
    }
  }, REPORT_DELAY_MS);
  addEventListener("pagehide", report.flush);

  return {
    onBuildUserAvatarUrl: (_editor, userId) => avatarOf(userId),
    onGetMentionItems({ autoSuggest }, query) {
      const { mayBeText } = autoSuggest.options();
      return findMembers(members, query).map((member) => ({
        id: member.userGuid,
        text: member.alias,
        iconUrl: avatarOf(member.userGuid),
        aside: mayBeText && !isNameOf(member, query),
      }));
    },
    onMentionCreated(editor, { id, mentionId }, box) {
      if (typeof mentionId === "string" && mentionId && mentionId !== editor.auth.userId)
        untold.push({ boxId: id, receiverId: mentionId, inComment: editor.isInComment(box) });
    },
    onStatusChanged(editor, dirty) {
      hasWritten ||= dirty;
      // The service has all of it by now.
      if (!dirty && hasWritten) report(editor);
    },
  };
}
