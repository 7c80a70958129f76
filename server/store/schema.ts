// Columns are named as the fields that they fill. Times are ms since 1970, flags are 0 and 1.

const ACCOUNTS = `
CREATE TABLE serverKeys (name TEXT PRIMARY KEY, value TEXT NOT NULL);

CREATE TABLE users (
  userGuid TEXT PRIMARY KEY,
  userId TEXT NOT NULL UNIQUE COLLATE NOCASE,
  displayName TEXT NOT NULL,
  passwordHash TEXT NOT NULL,
  kbGuid TEXT NOT NULL,
  created INTEGER NOT NULL,
  secureLogin INTEGER NOT NULL DEFAULT 0,
  noteTokenEpoch INTEGER NOT NULL DEFAULT 0,
  avatarVersion INTEGER NOT NULL DEFAULT 0,
  avatarHash TEXT,
  avatarType TEXT
);

CREATE TABLE sessions (
  sessionId TEXT PRIMARY KEY,
  userGuid TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  deviceId TEXT NOT NULL,
  expires INTEGER NOT NULL
);
CREATE INDEX sessionsByUser ON sessions (userGuid);

CREATE TABLE tokens (
  hash TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  sessionId TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE,
  expires INTEGER NOT NULL
);
CREATE INDEX tokensBySession ON tokens (sessionId);

CREATE TABLE devices (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  userGuid TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  deviceId TEXT NOT NULL,
  deviceName TEXT NOT NULL,
  deviceType TEXT NOT NULL,
  ip TEXT NOT NULL,
  lastLoginTime INTEGER NOT NULL,
  UNIQUE (userGuid, deviceId)
);

-- Texts that clients keep here. The owner is a user, a team or a knowledge base.
CREATE TABLE keyValues (
  ownerGuid TEXT NOT NULL,
  key TEXT NOT NULL,
  value TEXT NOT NULL,
  version INTEGER NOT NULL,
  PRIMARY KEY (ownerGuid, key)
);

CREATE TABLE certs (ownerGuid TEXT PRIMARY KEY, n TEXT NOT NULL, e TEXT NOT NULL, d TEXT NOT NULL, hint TEXT NOT NULL);

CREATE TABLE messages (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  receiverGuid TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  version INTEGER NOT NULL,
  readStatus INTEGER NOT NULL DEFAULT 0,
  deleteStatus INTEGER NOT NULL DEFAULT 0,
  note TEXT NOT NULL,
  record TEXT NOT NULL,
  UNIQUE (receiverGuid, version)
);`;

const TEAMS = `
CREATE TABLE teams (
  bizGuid TEXT PRIMARY KEY,
  ownerGuid TEXT NOT NULL REFERENCES users,
  name TEXT NOT NULL,
  tel TEXT NOT NULL,
  industry TEXT NOT NULL,
  url TEXT NOT NULL DEFAULT '',
  created INTEGER NOT NULL,
  modified INTEGER NOT NULL
);

CREATE TABLE teamMembers (
  bizGuid TEXT NOT NULL REFERENCES teams ON DELETE CASCADE,
  userGuid TEXT NOT NULL REFERENCES users,
  role INTEGER NOT NULL,
  alias TEXT,
  PRIMARY KEY (bizGuid, userGuid)
);
CREATE INDEX teamMembersByUser ON teamMembers (userGuid);

CREATE TABLE kbs (
  kbGuid TEXT PRIMARY KEY,
  bizGuid TEXT REFERENCES teams,
  ownerGuid TEXT NOT NULL REFERENCES users,
  type TEXT NOT NULL,
  name TEXT NOT NULL,
  note TEXT NOT NULL,
  isEncrypt INTEGER NOT NULL,
  offlineRead INTEGER NOT NULL,
  share INTEGER NOT NULL,
  created INTEGER NOT NULL,
  modified INTEGER NOT NULL
);
CREATE INDEX kbsByTeam ON kbs (bizGuid);

CREATE TABLE kbMembers (
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  userGuid TEXT NOT NULL REFERENCES users,
  role INTEGER NOT NULL,
  PRIMARY KEY (kbGuid, userGuid)
);
CREATE INDEX kbMembersByUser ON kbMembers (userGuid);

CREATE TABLE counters (
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  kind TEXT NOT NULL,
  version INTEGER NOT NULL,
  PRIMARY KEY (kbGuid, kind)
);`;

const NOTES = `
-- "fields" is the JSON of what clients write; the other columns are ours.
CREATE TABLE notes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  docGuid TEXT NOT NULL,
  ownerGuid TEXT NOT NULL REFERENCES users,
  version INTEGER NOT NULL,
  fields TEXT NOT NULL,
  abstractText TEXT NOT NULL DEFAULT '',
  textStale INTEGER NOT NULL DEFAULT 0,
  trashed INTEGER NOT NULL DEFAULT 0,
  coverImage INTEGER NOT NULL DEFAULT 0,
  coverHash TEXT,
  UNIQUE (kbGuid, docGuid)
);
CREATE INDEX notesByVersion ON notes (kbGuid, version);
CREATE INDEX staleNotes ON notes (kbGuid) WHERE textStale = 1;

-- The bodies of notes that are not co-edited. The newest is the present one.
CREATE TABLE revisions (
  noteId INTEGER NOT NULL REFERENCES notes ON DELETE CASCADE,
  version INTEGER NOT NULL,
  editorGuid TEXT NOT NULL,
  clientType TEXT NOT NULL,
  clientVersion TEXT NOT NULL,
  type TEXT NOT NULL,
  packageHash TEXT,
  resources TEXT NOT NULL,
  html TEXT,
  PRIMARY KEY (noteId, version)
);

CREATE TABLE noteTexts (noteId INTEGER PRIMARY KEY REFERENCES notes ON DELETE CASCADE, title TEXT, text TEXT);
CREATE VIRTUAL TABLE noteWords USING fts5 (title, text, tokenize = 'unicode61 remove_diacritics 2');
INSERT INTO noteWords (noteWords, rank) VALUES ('secure-delete', 1);
CREATE TRIGGER noteTextDeleted AFTER DELETE ON noteTexts BEGIN DELETE FROM noteWords WHERE rowid = old.noteId; END;

CREATE TABLE attachments (
  noteId INTEGER NOT NULL REFERENCES notes ON DELETE CASCADE,
  kbGuid TEXT NOT NULL,
  attGuid TEXT NOT NULL,
  version INTEGER NOT NULL,
  fields TEXT NOT NULL,
  hash TEXT NOT NULL,
  trashed INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (kbGuid, attGuid)
);
CREATE INDEX attachmentsByNote ON attachments (noteId);
CREATE INDEX attachmentsByVersion ON attachments (kbGuid, version);

-- A change that waits for its files. "change" is JSON, and null once the change has been made.
CREATE TABLE uploads (
  key TEXT PRIMARY KEY,
  userGuid TEXT NOT NULL,
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  docGuid TEXT NOT NULL,
  created INTEGER NOT NULL,
  change TEXT
);
CREATE TABLE uploadObjects (
  key TEXT NOT NULL REFERENCES uploads ON DELETE CASCADE,
  objType TEXT NOT NULL,
  objId TEXT NOT NULL,
  hash TEXT,
  size INTEGER,
  PRIMARY KEY (key, objId)
);
CREATE TABLE uploadParts (
  key TEXT NOT NULL REFERENCES uploads ON DELETE CASCADE,
  objId TEXT NOT NULL,
  partIndex INTEGER NOT NULL,
  hash TEXT NOT NULL,
  size INTEGER NOT NULL,
  PRIMARY KEY (key, objId, partIndex)
);

CREATE TABLE tags (
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  tagGuid TEXT NOT NULL,
  parentTagGuid TEXT,
  name TEXT NOT NULL,
  pos REAL NOT NULL,
  version INTEGER NOT NULL,
  PRIMARY KEY (kbGuid, tagGuid)
);
CREATE INDEX tagsByVersion ON tags (kbGuid, version);

CREATE TABLE params (
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  docGuid TEXT NOT NULL,
  name TEXT NOT NULL,
  value TEXT NOT NULL,
  version INTEGER NOT NULL,
  PRIMARY KEY (kbGuid, docGuid, name)
);
CREATE INDEX paramsByVersion ON params (kbGuid, version);

-- Rows outlive what was deleted: a device that was away for a year must still learn of it.
CREATE TABLE deletions (
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  deletedGuid TEXT NOT NULL,
  type TEXT NOT NULL,
  docGuid TEXT,
  operatorGuid TEXT NOT NULL,
  clientType TEXT NOT NULL,
  clientTime INTEGER NOT NULL,
  created INTEGER NOT NULL,
  version INTEGER NOT NULL,
  PRIMARY KEY (kbGuid, deletedGuid, type)
);
CREATE INDEX deletionsByVersion ON deletions (kbGuid, version);

CREATE TABLE comments (
  sn INTEGER PRIMARY KEY AUTOINCREMENT,
  noteId INTEGER NOT NULL REFERENCES notes ON DELETE CASCADE,
  parentSN INTEGER,
  userGuid TEXT NOT NULL REFERENCES users,
  body TEXT NOT NULL,
  created INTEGER NOT NULL
);
CREATE INDEX commentsByNote ON comments (noteId);

-- Members are named by their sign-in id, so that somebody can be invited before they have an account.
CREATE TABLE noteMembers (
  noteId INTEGER NOT NULL REFERENCES notes ON DELETE CASCADE,
  memberId TEXT NOT NULL COLLATE NOCASE,
  permission TEXT NOT NULL,
  created INTEGER NOT NULL,
  modified INTEGER NOT NULL,
  PRIMARY KEY (noteId, memberId)
);

CREATE TABLE shares (
  shareId TEXT PRIMARY KEY,
  noteId INTEGER NOT NULL UNIQUE REFERENCES notes ON DELETE CASCADE,
  sealedPassword TEXT,
  friends TEXT NOT NULL,
  expireAt INTEGER,
  readCountLimit INTEGER,
  readCount INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE templates (
  templateGuid TEXT PRIMARY KEY,
  kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
  creatorGuid TEXT NOT NULL,
  title TEXT NOT NULL,
  description TEXT NOT NULL,
  isTeam INTEGER NOT NULL,
  isPublish INTEGER NOT NULL,
  version INTEGER NOT NULL,
  created INTEGER NOT NULL
);
CREATE TABLE templateMarks (
  userGuid TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  templateGuid TEXT NOT NULL,
  kbGuid TEXT NOT NULL,
  docGuid TEXT NOT NULL,
  isStar INTEGER NOT NULL DEFAULT 0,
  lastUsed INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (userGuid, templateGuid)
);`;

const CONTACTS = `
ALTER TABLE users ADD emailVerified INTEGER NOT NULL DEFAULT 0;
ALTER TABLE users ADD verifiedMobile TEXT;
ALTER TABLE users ADD unverifiedMobile TEXT;`;

/** What this database has had in the folder of files. Of others found there it can't say that nobody needs them. */
const KNOWN_FILES = "CREATE TABLE storedFiles (hash TEXT PRIMARY KEY) WITHOUT ROWID;";

/** One row for each time that the server was started, unless nothing was changed in between. */
const NUMBER_GAPS = "CREATE TABLE numberGaps (lastGiven INTEGER PRIMARY KEY, nextGiven INTEGER NOT NULL);";

/** Markdown notes were indexed with their signs, and later without their first heading. */
const READ_MARKDOWN = "UPDATE notes SET textStale = 1 WHERE fields ->> 'type' = 'lite/markdown';";

/** Who is signed in is told to the account's owner. */
const SESSION_ORIGINS = `
ALTER TABLE sessions ADD deviceName TEXT NOT NULL DEFAULT '?';
ALTER TABLE sessions ADD ip TEXT NOT NULL DEFAULT '';
ALTER TABLE sessions ADD lastLoginTime INTEGER NOT NULL DEFAULT 0;`;

/**
 * Texts and times that others' lists show had no limit (of times, the last day of the year 9999). Reading a note anew
 * puts its record right, and tells the devices that have it.
 */
export const LIMIT_TEXTS = `
UPDATE notes SET textStale = 1 WHERE length(fields) > 2000
  OR max(abs(fields ->> 'created'), abs(fields ->> 'dataModified'), abs(fields ->> 'infoModified')) > 253402214400000;
UPDATE attachments SET fields = json_set(fields, '$.name', substr(fields ->> 'name', 1, 10000))
  WHERE length(fields) > 10000;
UPDATE messages SET record = json_set(record,
    '$.title', substr(record ->> 'title', 1, 1000), '$.message_body', substr(record ->> 'message_body', 1, 1000))
  WHERE length(record) > 2000;
UPDATE kbs SET note = substr(note, 1, 10000) WHERE length(note) > 10000;
UPDATE teams SET tel = substr(tel, 1, 10000), industry = substr(industry, 1, 10000)
  WHERE length(tel) + length(industry) > 10000;
UPDATE tags SET name = substr(name, 1, 10000) WHERE length(name) > 10000;
UPDATE params SET value = substr(value, 1, 10000) WHERE length(value) > 10000;
UPDATE templates SET title = substr(title, 1, 10000), description = substr(description, 1, 10000)
  WHERE length(title) + length(description) > 10000;`;

/** What another device has taken out of a deleted folder stays. */
const DELETED_FOLDERS = "ALTER TABLE deletions ADD folder TEXT NOT NULL DEFAULT '';";

/** `ahead` and `file` are the `ChangeClock`'s. */
const NUMBERS_AHEAD =
  "ALTER TABLE numberGaps ADD ahead INTEGER NOT NULL DEFAULT 0; ALTER TABLE numberGaps ADD file TEXT;";

/** Looking for files that nothing uses would read every page otherwise. */
const FILES_OF_REVISIONS = "CREATE INDEX revisionsByFiles ON revisions (resources, packageHash);";

/** The marks would lie behind the pages otherwise, which would all be read. */
const BODY_MARKS = `
ALTER TABLE revisions ADD dataMd5 TEXT;
CREATE INDEX revisionsByMark ON revisions (noteId, dataMd5);`;

/**
 * The words lie apart now. SQLite can't drop an index that is damaged, as this one was by its option "secure-delete". So
 * only its name goes, and its tables are ordinary ones from then on, which the `WordIndex` drops.
 */
export const FORGET_FORMER_INDEX = `
DROP TRIGGER IF EXISTS noteTextDeleted;
PRAGMA writable_schema = ON;
DELETE FROM sqlite_schema WHERE name = 'noteWords';
PRAGMA writable_schema = RESET;`;

/** These are the `WordIndex`'s. */
const TEXT_CHANGES = `
CREATE TABLE wordMarks (mark TEXT PRIMARY KEY);
CREATE TABLE textChanges (id INTEGER PRIMARY KEY, noteId INTEGER NOT NULL);
CREATE TRIGGER noteTextInserted AFTER INSERT ON noteTexts BEGIN INSERT INTO textChanges (noteId) VALUES (new.noteId); END;
CREATE TRIGGER noteTextUpdated AFTER UPDATE ON noteTexts BEGIN INSERT INTO textChanges (noteId) VALUES (new.noteId); END;
CREATE TRIGGER noteTextRemoved AFTER DELETE ON noteTexts BEGIN INSERT INTO textChanges (noteId) VALUES (old.noteId); END;`;

/** These are the `Reminders`'. The notes that are here already are read for them after the update. */
export const REMINDERS = `
CREATE TABLE reminders (
  noteId INTEGER NOT NULL REFERENCES notes ON DELETE CASCADE,
  boxId TEXT NOT NULL,
  moment INTEGER NOT NULL,
  isSent INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (noteId, boxId, moment)
) WITHOUT ROWID;
CREATE INDEX waitingReminders ON reminders (moment DESC) WHERE NOT isSent;
CREATE TABLE remindedPeople (
  userGuid TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  moment INTEGER NOT NULL,
  boxId TEXT NOT NULL,
  lineHash TEXT NOT NULL,
  noteId INTEGER NOT NULL,
  setterGuid TEXT NOT NULL,
  PRIMARY KEY (userGuid, moment, boxId, lineHash)
) WITHOUT ROWID;
INSERT INTO reminders (noteId, boxId, moment)
  SELECT id, '', unixepoch() * 1000 FROM notes WHERE fields ->> 'type' LIKE 'collaboration%';`;

/**
 * Dates that were set too late for an early reminder remind when they are due, and had counted as sent. The notes that may
 * have some are read anew: no reminder is more than a week early, nor sent more than three days late.
 */
export const REMIND_LATE = `
INSERT INTO reminders (noteId, boxId, moment)
  SELECT DISTINCT noteId, '', unixepoch() * 1000 FROM reminders WHERE isSent AND moment > (unixepoch() - 11 * 86400) * 1000
  ON CONFLICT DO NOTHING;`;

/** The names of files in notes couldn't be searched. All notes at once would hold up a search, so none waits for these. */
const READ_FILE_NAMES =
  "UPDATE notes SET textStale = 2 WHERE textStale = 0 AND fields ->> 'type' LIKE 'collaboration%';";

/** The steps that lead to the present tables. A released step never changes; append a new one. */
export const SCHEMA_STEPS = [
  ACCOUNTS,
  TEAMS,
  NOTES,
  CONTACTS,
  KNOWN_FILES,
  NUMBER_GAPS,
  READ_MARKDOWN,
  SESSION_ORIGINS,
  READ_MARKDOWN,
  LIMIT_TEXTS,
  DELETED_FOLDERS,
  NUMBERS_AHEAD,
  FILES_OF_REVISIONS,
  FORGET_FORMER_INDEX,
  TEXT_CHANGES,
  BODY_MARKS,
  REMINDERS,
  REMIND_LATE,
  READ_FILE_NAMES,
];

/** Every file that these tables name. A file missing here would be swept away. */
export const FILES_IN_USE = `
SELECT avatarHash AS hash FROM users
UNION SELECT coverHash FROM notes
UNION SELECT packageHash FROM revisions
UNION SELECT value ->> 'hash' FROM (SELECT DISTINCT resources FROM revisions), json_each(resources)
UNION SELECT hash FROM attachments
UNION SELECT hash FROM uploadParts
UNION SELECT hash FROM uploadObjects JOIN uploads USING (key) WHERE change IS NOT NULL
UNION SELECT value ->> 'hash' FROM uploads, json_each(change, '$.kept')`;
