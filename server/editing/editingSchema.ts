/** The editing service's tables. Steps are only ever appended. */
export const EDITING_SCHEMA = [
  `CREATE TABLE editorDocs (
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL,
     v INTEGER NOT NULL,
     type TEXT,                     -- null while the document is deleted
     meta TEXT NOT NULL,
     changed INTEGER NOT NULL,
     unversioned INTEGER NOT NULL,  -- 1 when no version holds the latest state
     PRIMARY KEY (kbGuid, docGuid)) WITHOUT ROWID;
   CREATE INDEX editorDocsUnversioned ON editorDocs (changed) WHERE unversioned;

   -- The data at version v; the operations from v on lead to the present.
   CREATE TABLE editorCheckpoints (
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL, v INTEGER NOT NULL, data TEXT NOT NULL,
     PRIMARY KEY (kbGuid, docGuid));

   CREATE TABLE editorOps (
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL, v INTEGER NOT NULL, userGuid TEXT NOT NULL, record TEXT NOT NULL,
     PRIMARY KEY (kbGuid, docGuid, v));

   CREATE TABLE editorVersions (
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL, v INTEGER NOT NULL, entry TEXT NOT NULL, data TEXT NOT NULL,
     PRIMARY KEY (kbGuid, docGuid, v));

   CREATE TABLE editorResources (
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL, name TEXT NOT NULL, hash TEXT NOT NULL, type TEXT NOT NULL,
     PRIMARY KEY (kbGuid, docGuid, name)) WITHOUT ROWID;
   CREATE INDEX editorResourcesByHash ON editorResources (hash);

   CREATE TABLE editorColors (
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL, userGuid TEXT NOT NULL, rainbowIndex INTEGER NOT NULL,
     PRIMARY KEY (kbGuid, docGuid, userGuid)) WITHOUT ROWID;

   CREATE TABLE editorSessions (
     digest TEXT PRIMARY KEY, kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL, userGuid TEXT NOT NULL,
     epoch INTEGER NOT NULL, expires INTEGER NOT NULL) WITHOUT ROWID;

   CREATE TABLE editorStarts (id INTEGER PRIMARY KEY CHECK (id = 1), count INTEGER NOT NULL);`,

  // Whoever has a file open signs in again.
  `DELETE FROM editorSessions;
   ALTER TABLE editorSessions ADD sessionId TEXT NOT NULL DEFAULT '';`,

  // One store of states, from which any version is reached in a few hundred operations, in place of a copy for each.
  `CREATE TABLE editorStates (
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL, v INTEGER NOT NULL,
     length INTEGER NOT NULL,       -- of the JSON text
     data BLOB NOT NULL,            -- that text, deflated; as it is when an earlier release has stored it
     PRIMARY KEY (kbGuid, docGuid, v));
   INSERT INTO editorStates SELECT kbGuid, docGuid, v, length(data), data FROM editorCheckpoints;
   INSERT OR IGNORE INTO editorStates
     SELECT kbGuid, docGuid, v, length(data), '{"data":' || data || '}' FROM editorVersions;
   DROP TABLE editorCheckpoints;
   ALTER TABLE editorVersions DROP COLUMN data;`,

  // The authors of the comments that a note has ever held.
  `CREATE TABLE editorComments (
     id TEXT NOT NULL,
     digest TEXT NOT NULL,          -- of what was said
     kbGuid TEXT NOT NULL, docGuid TEXT NOT NULL,
     author TEXT NOT NULL,
     PRIMARY KEY (id, digest, kbGuid, docGuid)) WITHOUT ROWID;
   CREATE INDEX editorCommentsByNote ON editorComments (kbGuid, docGuid);`,

  // A row of editorOps may hold many steps: their records as a list, deflated, under the last one's version.
  `ALTER TABLE editorDocs ADD packed INTEGER NOT NULL DEFAULT 0;    -- the first version whose step has a row of its own
   CREATE INDEX editorDocsUnpacked ON editorDocs (changed) WHERE packed < v;`,
];
