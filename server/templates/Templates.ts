import { randomUUID } from "node:crypto";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Documents } from "../notes/Documents.ts";
import { articleDocument } from "../seed/renderArticle.ts";
import type { Permission } from "../sharing/NoteMembers.ts";
import type { Database } from "../store/Database.ts";
import { type KnowledgeBases, ROLE } from "../teams/KnowledgeBases.ts";
import { BUILT_IN_KB_GUID, BUILT_IN_TEMPLATES, type BuiltInTemplate, findBuiltIn } from "./builtInTemplates.ts";

export interface Template {
  /** Also the guid of its document at the editing service. */
  templateGuid: string;
  kbGuid: string;
  creatorGuid: string;
  title: string;
  description: string;
  isTeam: number;
  isPublish: number;
  version: number;
  created: number;
}

type NewTemplate = Omit<Template, "templateGuid" | "creatorGuid" | "version" | "created">;

type TemplateMark = { kbGuid: string; templateGuid: string; docGuid: string } & (
  | { isStar: number }
  | { lastUsed: number }
);

/** The templates that users keep in a knowledge base, and the documents of the built-in ones. */
export class Templates {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
    private readonly documents: Documents,
  ) {}

  get(templateGuid: string): Template | undefined {
    return this.db.get("SELECT * FROM templates WHERE templateGuid = ?", templateGuid);
  }

  of(kbGuid: string): Template[] {
    return this.db.all("SELECT * FROM templates WHERE kbGuid = ? ORDER BY rowid", kbGuid);
  }

  /** The same rule as for notes. */
  permission(user: User, template: Template): Permission | undefined {
    const role = this.kbs.role(user, template.kbGuid);
    if (role <= (template.creatorGuid === user.userGuid ? ROLE.author : ROLE.editor)) return "w";
    return role <= ROLE.reader ? "r" : undefined;
  }

  require(user: User, templateGuid: string, wanted: Permission): Template {
    const template = this.get(templateGuid);
    if (!template) throw ApiError.missing("The template");
    const permission = this.permission(user, template);
    if (permission !== "w" && permission !== wanted) throw ApiError.noRight("do this with this template");
    return template;
  }

  /** What a note made from the template starts with. */
  content(user: User, templateGuid: string): { data: unknown; kbGuid: string; docGuid: string } {
    const builtIn = findBuiltIn(templateGuid);
    const kbGuid = builtIn ? BUILT_IN_KB_GUID : this.require(user, templateGuid, "r").kbGuid;
    const docGuid = builtIn?.docGuid ?? templateGuid;
    const data = this.documents.read(kbGuid, docGuid);
    if (data === undefined) throw ApiError.missing("The template's document");
    return { data, kbGuid, docGuid };
  }

  /** Their documents are written when somebody first asks for them. */
  async builtIn(): Promise<BuiltInTemplate[]> {
    for (const { docGuid, title, text } of BUILT_IN_TEMPLATES) {
      if (!this.documents.has(BUILT_IN_KB_GUID, docGuid))
        await this.documents.create(BUILT_IN_KB_GUID, docGuid, articleDocument(title, text), "");
    }
    return BUILT_IN_TEMPLATES;
  }

  isBuiltInDocument(kbGuid: string, docGuid: string): boolean {
    return kbGuid === BUILT_IN_KB_GUID && BUILT_IN_TEMPLATES.some((template) => template.docGuid === docGuid);
  }

  /** What the mark leaves out stays as it was. Marks on built-in templates belong to no knowledge base. */
  mark({ userGuid }: User, mark: TemplateMark): void {
    this.db.upsert("templateMarks", { ...mark, userGuid, kbGuid: findBuiltIn(mark.templateGuid) ? "" : mark.kbGuid });
  }

  async create(user: User, fields: NewTemplate, data: unknown, sourceGuid?: string): Promise<Template> {
    const templateGuid = randomUUID();
    await this.documents.create(fields.kbGuid, templateGuid, data, user.userGuid, sourceGuid);
    const template = { ...fields, templateGuid, creatorGuid: user.userGuid, version: 1, created: Date.now() };
    this.db.insert("templates", template);
    return template;
  }

  update(template: Template): Template {
    const updated = { ...template, version: template.version + 1 };
    this.db.upsert("templates", updated);
    return updated;
  }

  remove({ kbGuid, templateGuid }: Template): void {
    this.db.transaction(() => {
      this.db.run("DELETE FROM templates WHERE templateGuid = ?", templateGuid);
      this.db.run("DELETE FROM templateMarks WHERE templateGuid = ?", templateGuid);
      this.documents.remove(kbGuid, templateGuid);
    });
  }
}
