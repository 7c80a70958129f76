import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { Contacts } from "./accounts/Contacts.ts";
import { Devices } from "./accounts/Devices.ts";
import { PasswordLinks } from "./accounts/PasswordLinks.ts";
import type { Cost } from "./accounts/passwords.ts";
import { RightsWatch } from "./accounts/RightsWatch.ts";
import { Sessions } from "./accounts/Sessions.ts";
import { Users } from "./accounts/Users.ts";
import type { Log } from "./Log.ts";
import { Outbox } from "./mail/Outbox.ts";
import { Messages } from "./messages/Messages.ts";
import { Attachments } from "./notes/Attachments.ts";
import { Documents } from "./notes/Documents.ts";
import { NoteAccess } from "./notes/NoteAccess.ts";
import { Notes } from "./notes/Notes.ts";
import { NoteTexts } from "./notes/NoteTexts.ts";
import { NoteTokens } from "./notes/NoteTokens.ts";
import { Params } from "./notes/Params.ts";
import { Revisions } from "./notes/Revisions.ts";
import { Tags } from "./notes/Tags.ts";
import { Reminders } from "./reminders/Reminders.ts";
import { SearchIndex } from "./search/SearchIndex.ts";
import { WordIndex } from "./search/WordIndex.ts";
import { NoteMembers } from "./sharing/NoteMembers.ts";
import { Shares } from "./sharing/Shares.ts";
import { ChangeClock } from "./store/ChangeClock.ts";
import { closeToOthers } from "./store/closeToOthers.ts";
import { Database } from "./store/Database.ts";
import { FileStore } from "./store/FileStore.ts";
import { KeyValues } from "./store/KeyValues.ts";
import { FILES_IN_USE, SCHEMA_STEPS } from "./store/schema.ts";
import { Signer } from "./store/Signer.ts";
import { Certs } from "./teams/Certs.ts";
import { Invites } from "./teams/Invites.ts";
import { KnowledgeBases } from "./teams/KnowledgeBases.ts";
import { Membership } from "./teams/Membership.ts";
import { Teams } from "./teams/Teams.ts";
import { Templates } from "./templates/Templates.ts";
import { Deletions } from "./trash/Deletions.ts";
import { Trash } from "./trash/Trash.ts";
import { Uploads } from "./uploads/Uploads.ts";

const TIDY_INTERVAL_MS = 3_600_000;
/** Most of what comes replaces something, and a disk may be small. */
const TIDY_AFTER_BYTES = 100 * 1024 * 1024;

/** Everything that the server knows, over one data folder. Routes take from here what they need. */
export class Services {
  readonly db: Database;
  readonly files: FileStore;
  readonly signer: Signer;
  readonly keyValues: KeyValues;
  readonly kbs: KnowledgeBases;
  readonly users: Users;
  readonly sessions: Sessions;
  readonly devices: Devices;
  readonly teams: Teams;
  readonly invites: Invites;
  readonly certs: Certs;
  readonly messages: Messages;
  readonly rights: RightsWatch;
  readonly documents = new Documents();
  readonly index: SearchIndex;
  readonly revisions: Revisions;
  readonly reminders = new Reminders(this);
  readonly texts: NoteTexts;
  readonly notes: Notes;
  readonly deletions: Deletions;
  readonly attachments: Attachments;
  readonly tags: Tags;
  readonly params: Params;
  readonly noteMembers: NoteMembers;
  readonly shares: Shares;
  readonly templates: Templates;
  readonly membership: Membership;
  readonly contacts: Contacts;
  readonly passwordLinks: PasswordLinks;
  readonly access: NoteAccess;
  readonly noteTokens: NoteTokens;
  readonly trash: Trash;
  readonly uploads: Uploads;

  private readonly words: WordIndex;
  private strangeFiles = 0;
  /** By `performance.now()`, which nobody sets back. */
  private lastTidied = performance.now();

  constructor(
    private readonly dataDir: string,
    readonly log: Log,
    passwordCost?: Cost,
    readonly outbox = new Outbox(log),
  ) {
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
    closeToOthers(dataDir);
    const db = (this.db = new Database(join(dataDir, "orvella.db")));
    db.migrate("server", SCHEMA_STEPS);
    this.files = new FileStore(join(dataDir, "files"), db);
    this.files.keep(FILES_IN_USE);
    this.signer = new Signer(db);
    const clock = new ChangeClock(db);
    this.rights = new RightsWatch(log);
    this.keyValues = new KeyValues(db, clock);

    const kbs = (this.kbs = new KnowledgeBases(db, this.keyValues, clock, this.rights));
    this.users = new Users(db, kbs, this.rights, passwordCost);
    this.sessions = new Sessions(db, this.users, this.signer, this.rights);
    this.devices = new Devices(db, outbox);
    this.teams = new Teams(db, kbs);
    this.invites = new Invites(db);
    this.certs = new Certs(db);
    this.messages = new Messages(db, kbs);

    this.words = new WordIndex(db, join(dataDir, "search"), log);
    this.index = new SearchIndex(db, this.words);
    this.revisions = new Revisions(db, this.files);
    this.texts = new NoteTexts(db, kbs, this.revisions, this.documents, this.index, this.reminders, log);
    this.notes = new Notes(db, kbs, this.documents, this.texts);
    this.deletions = new Deletions(db, kbs);
    this.attachments = new Attachments(db, kbs, this.notes, this.deletions);
    this.tags = new Tags(db, kbs, this.deletions);
    this.params = new Params(db, kbs);
    this.noteMembers = new NoteMembers(db, this.rights);
    this.shares = new Shares(db, this.signer);
    this.templates = new Templates(db, kbs, this.documents);

    // These hold the rules that span several kinds of object.
    this.membership = new Membership(this);
    this.contacts = new Contacts(this);
    this.passwordLinks = new PasswordLinks(this);
    this.access = new NoteAccess(this);
    this.noteTokens = new NoteTokens(this);
    this.trash = new Trash(this);
    this.uploads = new Uploads(this);
  }

  isUntidy(): boolean {
    return performance.now() - this.lastTidied >= TIDY_INTERVAL_MS || this.files.bytesSinceSweep >= TIDY_AFTER_BYTES;
  }

  /** Drops expired sessions, abandoned uploads, and the files and words that nothing uses. */
  async tidy(): Promise<void> {
    this.lastTidied = performance.now();
    void this.words.tidy();
    this.sessions.dropExpired();
    this.uploads.dropAbandoned();
    const strangeFiles = await this.files.sweep();
    if (strangeFiles > 0 && strangeFiles !== this.strangeFiles) {
      this.log.info(
        `${strangeFiles} files in ${this.dataDir} are unknown to its database, which may come from an older backup. They are kept.`,
      );
    }
    this.strangeFiles = strangeFiles;
    this.db.clearLog();
  }

  /** After everything that may still change something. */
  async close(): Promise<void> {
    await this.reminders.close();
    await this.texts.close();
    await this.words.close();
    await this.db.close();
  }
}
