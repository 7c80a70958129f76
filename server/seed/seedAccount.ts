import { randomBytes, randomUUID } from "node:crypto";
import { setImmediate } from "node:timers/promises";
import { chunk } from "es-toolkit";
import { z } from "zod";
import { newPasswordField, type User, userIdField } from "../accounts/Users.ts";
import { validate } from "../http/Call.ts";
import { noteFields } from "../notes/noteFields.ts";
import type { Services } from "../Services.ts";
import { type GroupOptions, ROLE } from "../teams/KnowledgeBases.ts";
import { TEAM_ROLE } from "../teams/Teams.ts";
import { FOLDERS, PERSONAL_ARTICLES, TAGS, TEAM_ARTICLES, TEAM_GROUPS } from "./articles.ts";
import { articleDocument, articlePage } from "./renderArticle.ts";

const HOUR_MS = 3_600_000;
/** Between two batches the server answers other requests. */
const BATCH_SIZE = 250;
const MARKERS = ["Red", "", "", "Green", "", "Blue*Yellow", "", "", "", "Orange", ""];
const TOPICS = ["Archive", "Clients", "Drafts", "Field notes", "Letters", "Plans", "Research", "Sketches", "Talks"];
/** The user's role in each of the team's groups. */
const TEAM_GROUP_ROLES = [ROLE.admin, ROLE.admin, ROLE.super, ROLE.editor, ROLE.author];

const amount = z.number().int().nonnegative();

export const seedOptions = z.object({
  /** An account that exists is filled; any other is made. */
  userId: userIdField.default(() => `demo-${randomBytes(4).toString("hex")}@example.com`),
  password: newPasswordField.optional(),
  /** The next four count what is added to the personal knowledge base. */
  notes: amount.default(PERSONAL_ARTICLES.length),
  coEdited: amount.default(12),
  folders: amount.default(FOLDERS.length),
  tags: amount.default(TAGS.length),
  teams: z.boolean().default(true),
});

export type SeedOptions = z.input<typeof seedOptions>;

export interface Seeded {
  userId: string;
  /** Empty when the account existed and none was given. */
  password: string;
  userGuid: string;
  kbGuid: string;
  bizGuid: string | undefined;
  groups: { kbGuid: string; name: string; role: number }[];
  colleagues: { userId: string; password: string }[];
}

interface Sample {
  author: User;
  kbGuid: string;
  title: string;
  text: string;
  category: string;
  tags: string[];
  markers: string;
  coEdited: boolean;
  modified: number;
}

/** Fills an account with notes, folders, tags and a team, for tests, benchmarks and demonstrations. */
export async function seedAccount(services: Services, given: SeedOptions): Promise<Seeded> {
  const { users, teams, kbs } = services;
  const options = validate(given, seedOptions);
  const existing = users.findById(options.userId);
  const password = options.password ?? (existing ? "" : newPassword());
  const user = existing ?? (await users.register(options.userId, password, "Alex Morgan"));

  const folders = seedFolders(services, user, options.folders);
  const tags = seedTags(services, user.kbGuid, options.tags);
  await storeSamples(services, personalSamples(user, options, folders, tags));
  const colleagues = options.teams && !teams.ownedBy(user) ? await seedTeam(services, user, options.coEdited > 0) : [];

  const groups = kbs
    .of(user)
    .flatMap(({ kbGuid, name, type }) => (type === "person" ? [] : [{ kbGuid, name, role: kbs.role(user, kbGuid) }]));
  const { userId, userGuid, kbGuid } = user;
  return { userId, password, userGuid, kbGuid, bizGuid: teams.ownedBy(user)?.bizGuid, groups, colleagues };
}

/** Beyond the named ones, folders form a tree with ten children each. */
function seedFolders({ keyValues }: Services, { kbGuid }: User, count: number): string[] {
  const folders = FOLDERS.slice(0, Math.max(1, count));
  for (let i = folders.length; i < count; i++) {
    folders.push(`${folders[Math.floor(i / 10)]}${cycle(TOPICS, i)} ${i}/`);
  }
  const all = [...new Set([...keyValues.get(kbGuid, "folders").value.split("*"), ...folders])].filter(Boolean);
  keyValues.set(kbGuid, "folders", all.join("*"));
  keyValues.set(kbGuid, "folders_pos", JSON.stringify(Object.fromEntries(all.map((location, i) => [location, i + 1]))));
  return folders;
}

/** @returns the tags' guids by name. */
function seedTags({ db, tags }: Services, kbGuid: string, count: number): Map<string, string> {
  const guids = Array.from({ length: count }, () => randomUUID());
  const named = guids.map((tagGuid, i) => [TAGS[i] ?? `${cycle(TOPICS, i)} ${i}`, tagGuid] as const);
  db.transaction(() => {
    named.forEach(([name, tagGuid], i) => {
      const parentTagGuid = i < TAGS.length ? null : (guids[Math.floor(i / 10)] ?? null);
      tags.save({ kbGuid, tagGuid, name, parentTagGuid, pos: i + 1 });
    });
  });
  return new Map(named);
}

/** Newest first. When the articles run out they come again, numbered and spread over all folders and tags. */
function personalSamples(
  author: User,
  { notes, coEdited }: { notes: number; coEdited: number },
  folders: string[],
  tags: Map<string, string>,
): Sample[] {
  const tagGuids = [...tags.values()];
  return Array.from({ length: notes }, (_, i) => {
    const article = cycle(PERSONAL_ARTICLES, i);
    const round = Math.floor(i / PERSONAL_ARTICLES.length);
    const isInPlace = round === 0 && folders.includes(article.folder);
    const ownTags = article.tags.flatMap((name) => tags.get(name) ?? []);
    return {
      author,
      kbGuid: author.kbGuid,
      title: round === 0 ? article.title : `${article.title} (${round + 1})`,
      text: article.text,
      category: isInPlace ? article.folder : cycle(folders, i),
      tags: round === 0 || tagGuids.length === 0 ? ownTags : [cycle(tagGuids, i)],
      markers: cycle(MARKERS, i),
      coEdited: i < coEdited,
      // Hours apart at first, then days; ten thousand notes reach back about five years.
      modified: Date.now() - Math.round((i < 20 ? 0.2 + i * i : 320 + i * 4) * HOUR_MS),
    };
  });
}

async function seedTeam(services: Services, user: User, coEdited: boolean): Promise<Seeded["colleagues"]> {
  const { db, users, teams, kbs } = services;
  const password = newPassword();
  const colleague = (id: string, name: string) =>
    users.register(`${id}.${randomBytes(4).toString("hex")}@example.com`, password, name);
  const [maya, daniel, lin] = await Promise.all([
    colleague("maya", "Maya Okafor"),
    colleague("daniel", "Daniel Weiss"),
    colleague("lin", "林晓"),
  ]);
  const samples: Sample[] = [];

  function addGroup(options: GroupOptions, usersRole: number): void {
    const owner = usersRole === ROLE.admin ? user : maya;
    const { kbGuid } = kbs.createGroup(owner, options);
    const roles = [
      [user, usersRole],
      [maya, ROLE.editor],
      [daniel, ROLE.author],
      [lin, ROLE.reader],
    ] as const;
    for (const [member, role] of roles) if (member !== owner) kbs.setRole(kbGuid, member.userGuid, role);
    // A team's knowledge base has no folders; its tags serve as such.
    const tags = [...seedTags(services, kbGuid, TEAM_ARTICLES.length).values()];
    TEAM_ARTICLES.forEach((article, i) => {
      const author = cycle([maya, daniel, usersRole <= ROLE.author ? user : maya], i);
      const modified = Date.now() - (3 + i * 20) * HOUR_MS;
      const place = { kbGuid, category: "", tags: [cycle(tags, i)], markers: "" };
      samples.push({ ...article, ...place, author, modified, coEdited: coEdited && i < 2 });
    });
  }

  db.transaction(() => {
    const { bizGuid } = teams.create(user, "Harbour Studio");
    for (const { userGuid } of [maya, daniel, lin]) teams.add(bizGuid, userGuid, TEAM_ROLE.member);
    TEAM_GROUPS.forEach((name, i) => addGroup({ name, bizGuid }, cycle(TEAM_GROUP_ROLES, i)));
    addGroup({ name: "Book club" }, ROLE.admin);
    addGroup({ name: "Community garden", share: 100 }, ROLE.author);
    addGroup({ name: "Announcements" }, ROLE.reader);
  });
  await storeSamples(services, samples);
  return [maya, daniel, lin].map(({ userId }) => ({ userId, password }));
}

async function storeSamples(services: Services, samples: Sample[]): Promise<void> {
  for (const batch of chunk(samples, BATCH_SIZE)) {
    const entries = batch.map((sample) => ({ ...sample, docGuid: randomUUID() }));
    for (const { coEdited, kbGuid, docGuid, title, text, author } of entries) {
      if (coEdited) await services.documents.create(kbGuid, docGuid, articleDocument(title, text), author.userGuid);
    }
    services.db.transaction(() => entries.forEach((entry) => storeSample(services, entry)));
    await setImmediate();
  }
}

function storeSample({ notes, revisions }: Services, sample: Sample & { docGuid: string }): void {
  const { author, kbGuid, docGuid, title, text, coEdited, modified } = sample;
  const type = coEdited ? "collaboration" : "";
  const times = { created: modified - 2 * HOUR_MS, dataModified: modified, infoModified: modified };
  const fields = noteFields.parse({ ...sample, ...times, type, tags: sample.tags.join() });
  notes.save(author, kbGuid, docGuid, fields, (noteId) => {
    if (coEdited) return;
    const writer = { editorGuid: author.userGuid, clientType: "seed", clientVersion: "" };
    revisions.add(noteId, fields.dataMd5, writer, {
      type,
      html: articlePage(title, text),
      resources: [],
      packageHash: null,
    });
  });
}

function cycle<T>(items: readonly T[], index: number): T {
  const item = items[index % items.length];
  if (item === undefined) throw new RangeError("There is nothing to choose from.");
  return item;
}

function newPassword(): string {
  return randomBytes(9).toString("base64url");
}
