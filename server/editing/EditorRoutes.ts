import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { NoteGrant } from "../notes/NoteTokens.ts";
import { noteOf, type Admission } from "./Admission.ts";
import type { Author, NoteKey } from "./DocStorage.ts";

export const NOTE_PATH = "/editor/:kbGuid/:docGuid";

/** What a handler gives is sent as JSON, unless it is a `Reply`. */
type EditorHandler = (request: { call: Call; note: NoteKey; author: Author; grant: NoteGrant }) => unknown;

/** `code` is one of the service's error numbers. */
export function failure(statusCode: number, message: string, code?: number): Reply {
  return Reply.json({ statusCode, code, message }, statusCode);
}

/** Adds routes below a note's address. They check the editor token, and fail by HTTP status instead of an envelope. */
export class EditorRoutes {
  constructor(
    private readonly router: Router,
    private readonly admission: Admission,
  ) {}

  /** For everybody who may read the note. */
  get(path: string, handler: EditorHandler): void {
    this.router.get(NOTE_PATH + path, (call) => this.answer(call, "r", handler));
  }

  /** For those who may write it. */
  post(path: string, handler: EditorHandler): void {
    this.router.post(NOTE_PATH + path, (call) => this.answer(call, "w", handler));
  }

  private async answer(call: Call, needed: "r" | "w", handler: EditorHandler): Promise<Reply> {
    const grant = this.admission.grant(call);
    if (!grant) return failure(403, "user auth error", 1001);
    if (needed === "w" && grant.permission !== "w") return failure(403, "you don't have required permission", 1002);
    try {
      const outcome = await handler({
        call,
        note: noteOf(call),
        author: { userId: grant.userId, displayName: grant.displayName },
        grant,
      });
      return outcome instanceof Reply ? outcome : Reply.json(outcome);
    } catch (error) {
      if (error instanceof ApiError) return failure(400, error.message);
      throw error;
    }
  }
}
