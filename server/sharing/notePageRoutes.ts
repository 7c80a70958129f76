import { type DocData, getAllResources } from "../../commons/index.ts";
import type { User } from "../accounts/Users.ts";
import { extensionOf, Resources } from "../editing/Resources.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import { isCoEdited } from "../notes/noteFields.ts";
import type { Note } from "../notes/Notes.ts";
import { html } from "../pages/Markup.ts";
import { sharedNoteReply } from "../pages/noteView.ts";
import { Page, showingRefusals } from "../pages/Page.ts";
import { signInFields, signInVisitor } from "../pages/signInVisitor.ts";
import type { Services } from "../Services.ts";
import { publicContent } from "./publicContent.ts";

export const NOTE_PAGE = "/share-plus/note/:kbGuid/:docGuid";

export function notePagePath({ kbGuid, docGuid }: Note): string {
  return `/share-plus/note/${encodeURIComponent(kbGuid)}/${encodeURIComponent(docGuid)}`;
}

/**
 * A note's own web page. Its members work there in the editor, connected to the editing service. Everybody else gets
 * the present content of a public note, without its comments, its authors or its history.
 */
export function mountNotePage(services: Services, router: Router): void {
  const { db, sessions, users, notes, documents, access, noteTokens, noteMembers, files } = services;
  const resources = new Resources(db);

  function noteOf(call: Call): Note | undefined {
    const note = notes.find(call.param("kbGuid"), call.param("docGuid"));
    return note?.trashed ? undefined : note;
  }

  function contentOf(note: Note): DocData | undefined {
    const stored = isCoEdited(note.fields) && (documents.read(note.kbGuid, note.docGuid) as DocData | undefined);
    return stored ? publicContent(stored) : undefined;
  }

  /** Whom a visitor may mention: the people who work on this very note, by the names that its page shows anyway. */
  function peopleOf(note: Note): { userGuid: string; name: string }[] {
    const owner = users.ensure(note.ownerGuid);
    const members = noteMembers.of(note).map(({ memberGuid, displayName: name }) => ({ userGuid: memberGuid, name }));
    // Who was invited without having an account is known by their address only.
    const known = members.filter(({ userGuid }) => userGuid && userGuid !== owner.userGuid);
    // The author of a group's note may have left it.
    return access.canRead(owner, note) ? [{ userGuid: owner.userGuid, name: owner.displayName }, ...known] : known;
  }

  function memberView(page: Page, note: Note, user: User, sessionId: string | undefined): Reply {
    const { kbGuid, docGuid, fields } = note;
    if (!isCoEdited(fields)) return sharedNoteReply(services, page, note);
    const { userGuid: userId, displayName } = user;
    const auth = {
      ...noteTokens.issue(user, kbGuid, docGuid, sessionId),
      appId: kbGuid,
      docId: docGuid,
      userId,
      displayName,
    };
    const bar = html`<header class="bar">
      <span>${displayName}</span>${auth.permission === "w" ? page.texts.mayEdit : page.texts.mayRead}
    </header>`;
    const { accessEnded: ended, textNotTaken: unsent, mayRead, textSetAside: setAside, close } = page.texts;
    return page.editorReply(fields.title, bar, {
      auth,
      people: peopleOf(note),
      ended,
      unsent,
      mayRead,
      setAside,
      close,
    });
  }

  function publicView(call: Call, note: Note): Reply {
    const page = new Page(call, true);
    const doc = contentOf(note);
    if (!doc) return sharedNoteReply(services, page, note);
    const bar = html`<header class="bar">
      <span>${page.texts.sharedNote}</span><a href="?signIn=1">${page.texts.signIn}</a>
    </header>`;
    return page.editorReply(note.fields.title, bar, { doc, filesPath: `${notePagePath(note)}/resources` });
  }

  /** The same for a note that doesn't exist: outsiders don't learn which do. */
  function gate(page: Page, refusal?: string): Reply {
    const { texts } = page;
    const form = html`<form class="card" method="post" action="?">
      <h1>${texts.sharedNote}</h1>
      <p class="faint">${texts.membersOnly}</p>
      ${signInFields(page, texts.signIn, refusal)}
    </form>`;
    return page.reply(texts.sharedNote, form, 403);
  }

  async function visit(call: Call): Promise<Reply> {
    const page = new Page(call);
    const tokenId = call.query("tokenId");
    const session = call.method === "GET" && tokenId ? sessions.byToken(tokenId, "temporary") : undefined;
    const user = call.method === "POST" ? await signInVisitor(users, call, page) : session?.user;
    if (typeof user === "string") return gate(page, user);

    const note = noteOf(call);
    if (note && user && access.canRead(user, note)) return memberView(page, note, user, session?.sessionId);
    if (note && access.isPublic(note) && !call.query("signIn")) return publicView(call, note);
    return gate(page, user && page.texts.noRight);
  }

  router.get(NOTE_PAGE, showingRefusals(visit));
  router.post(NOTE_PAGE, showingRefusals(visit));

  router.download(`${NOTE_PAGE}/resources/:name`, (call) => {
    const [note, name] = [noteOf(call), call.param("name")];
    // A note keeps the files of its earlier versions, which are not public.
    const doc = note && access.isPublic(note) && contentOf(note);
    const resource = doc && getAllResources(doc).includes(name) && resources.find(note, name);
    if (!resource) throw ApiError.missing("The file");
    // Served as a script, a note's file would count as one of ours.
    const type = /^(?:image|audio|video)\//.test(resource.type) ? resource.type : "application/octet-stream";
    // A link that somebody passes on must not make a program of a file.
    const [fileName, ending] = [call.query("fileName"), extensionOf(name)];
    const isItsEnding = ending !== "" && extensionOf(fileName) === ending;
    return Reply.file(files.path(resource.hash), type).named(isItsEnding ? fileName : "", "inline");
  });
}
