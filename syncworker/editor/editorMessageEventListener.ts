import { Logger } from "../../base/index.ts";
import { isMessageOfType } from "../../sdk/index.ts";
import type { WorkerSession } from "../WorkerSession.ts";
import { type EditorAuth, EditorTokens } from "./EditorTokens.ts";

const TOKEN_MESSAGE = "orv-editor-ot-msg";

type TokenMessage = { type: typeof TOKEN_MESSAGE } & (
  | { action: "get-token"; appId: string; docId: string; id: number }
  | { action: "set-token"; auth: EditorAuth }
);

/** Posts to the page that sent a message. */
export type Reply = (message: object) => void;

/** Serves the editors of all pages from one cache of tokens. */
export async function editorMessageEventListener(
  session: WorkerSession,
  posted: unknown,
  reply?: Reply,
): Promise<void> {
  if (!isMessageOfType<TokenMessage>(posted, TOKEN_MESSAGE)) return;
  if (posted.action === "set-token") {
    (await session.findUser())?.get(EditorTokens).setTokenCache(posted.auth);
  } else if (posted.action === "get-token" && reply) {
    const answer = { type: TOKEN_MESSAGE, id: posted.id };
    try {
      const auth = await (await session.ensureUser()).get(EditorTokens).getToken(posted.appId, posted.docId);
      reply({ ...answer, auth });
    } catch (err) {
      Logger.error("message event listener get token failed", { err });
      // Without `auth` the page asks the server itself.
      reply(answer);
    }
  }
}
