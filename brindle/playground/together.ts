// Several windows on one note of the local server. The first visit makes a team and a note; the links open it as each
// member, every one under a host name of their own, so that they share no offline database.
import { assert } from "../../commons/index.ts";
import "../index.ts";
import type { EditorAuth } from "../index.ts";
import { createWritingDoc } from "../testing/sampleDocs.ts";
import { createTeam } from "../testing/serverAccounts.ts";

/**
 * The order matters: the first member's address is the one that the creating window moves to.
 */
const MEMBERS = { ann: "w", bob: "w", reader: "r" } as const;

/** Travels in the address's fragment. */
interface Invitation {
  /**
   * The whole list travels along, not just the reader's own entry, because every window draws the
   * links for all members.
   */
  auths: EditorAuth[];
  me: number;
}

function find<Found extends HTMLElement>(selector: string, type: new () => Found): Found {
  const element = document.querySelector(selector);
  assert(element instanceof type, `no ${selector}`);
  return element;
}

/**
 * The address has no scheme, so it keeps that of the page. For a display name of ann on port 5173
 * it begins with //ann.localhost:5173, an origin of its own and therefore a separate browser
 * storage.
 */
function addressOf(auths: EditorAuth[], me: number): string {
  const invitation: Invitation = { auths, me };
  return `//${auths[me]?.displayName}.localhost:${location.port}${location.pathname}#${encodeURIComponent(JSON.stringify(invitation))}`;
}

/**
 * The steps build on one another and are awaited in turn: the note is stored locally, then synced
 * with ann's rights, then listed, and only then are the members' rights fetched. Promise.all keeps
 * the order of MEMBERS, so index 0 is ann.
 */
async function createNote(): Promise<EditorAuth[]> {
  const team = await createTeam(location.origin, MEMBERS);
  const docId = crypto.randomUUID();
  await window.Brindle.newOfflineDoc(team.kbGuid, docId, createWritingDoc());
  await window.Brindle.syncOfflineDoc(location.origin, team.kbGuid, docId, true, undefined, () =>
    team.authFor("ann", docId),
  );
  await team.listNote(docId);
  return Promise.all(Object.keys(MEMBERS).map((name) => team.authFor(name, docId)));
}

function open({ auths, me }: Invitation): void {
  const auth = auths[me];
  // An index outside the list gives undefined and stops here, before any editor is made.
  assert(auth, "no such member");
  auths.forEach(({ displayName }, index) => {
    const link = Object.assign(document.createElement("a"), { href: addressOf(auths, index), target: "_blank" });
    find("nav", HTMLElement).appendChild(link).append(`Open as ${displayName}`);
  });

  const status = { saved: "saved", online: "nobody" };
  // Each callback knows only one half of the line. Merging its change into the kept status leaves
  // the other half as it was, so a save does not wipe the names of those online.
  const show = (change: Partial<typeof status>) => {
    const { saved, online } = Object.assign(status, change);
    find("output", HTMLElement).textContent = `${auth.displayName}: ${saved}; online: ${online}`;
  };
  const editor = window.Brindle.createEditor(
    find("#editor", HTMLElement),
    {
      serverUrl: `ws://${location.host}/editor`,
      titleInEditor: true,
      themeMode: "light",
      callbacks: {
        onStatusChanged: (_, isDirty) => show({ saved: isDirty ? "not confirmed yet" : "saved" }),
        // An empty list joins to an empty string, which the fallback turns into "nobody".
        onRemoteUserChanged: (_, users) =>
          show({ online: users.map((user) => user.displayName).join(", ") || "nobody" }),
        onError: (_, error) => console.error(error),
      },
    },
    auth,
  );

  const offline = find("input", HTMLInputElement);
  offline.addEventListener("change", () => editor.setOffline(offline.checked));
  let held: HTMLElement | null = null;
  // The button alternates. The first click holds the focused block, and the second releases that
  // same element even if the focus has moved since. If no block had the focus, nothing is held and
  // the next click tries again.
  find("button", HTMLButtonElement).addEventListener("click", () => {
    if (held) editor.unexclusiveBlock(held);
    held = held ? null : editor.focusedBlock;
    if (held) editor.exclusiveBlock(held);
  });
}

// The fragment decides the role of the window: with one it opens the note, without one it makes a
// note and goes to its address. Using replace keeps the bare address out of the history, so going
// back does not create another note.
if (location.hash) open(JSON.parse(decodeURIComponent(location.hash.slice(1))) as Invitation);
else {
  createNote().then(
    (auths) => location.replace(addressOf(auths, 0)),
    (error: unknown) =>
      (find("output", HTMLElement).textContent = `Is the server running? See vite.config.ts. ${String(error)}`),
  );
}
