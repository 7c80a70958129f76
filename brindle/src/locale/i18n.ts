import { merge } from "es-toolkit";
import { enUS } from "./enUS.ts";
import { jaJP } from "./jaJP.ts";
import { zhCN } from "./zhCN.ts";

/** Families of texts; the leaves are the texts. */
export interface MessageTable {
  [key: string]: string | MessageTable;
}

type Families = typeof enUS;
type MessageValues = Record<string, string | number>;

const DEFAULT_LANG = "en-US";
const tables: Record<string, MessageTable> = { "en-US": enUS, "zh-CN": zhCN, "zh-TW": zhCN, "ja-JP": jaJP };
let lang = DEFAULT_LANG;

function read(table: MessageTable | undefined, id: string): string | undefined {
  let entry: string | MessageTable | undefined = table;
  for (const key of id.split(".")) entry = typeof entry === "object" ? entry[key] : undefined;
  return typeof entry === "string" ? entry : undefined;
}

function format(text: string, values: MessageValues): string {
  let missing: string | undefined;
  const formatted = text.replace(/\{\s*(\w+)\s*\}/g, (_, name: string) => {
    if (!(name in values)) missing = name;
    return String(values[name]);
  });
  if (missing === undefined) return formatted;
  console.warn(`no value for {${missing}} in "${text}"`);
  return "";
}

/** The text of a dotted id. What is no id stands for itself, so a text already read can have its placeholders filled. */
function get(id: string, values?: MessageValues): string {
  const text = read(tables[lang], id) || (read(zhCN, id) ?? id);
  return values ? format(text, values) : text;
}

const families = Object.keys(enUS).map((family): [string, PropertyDescriptor] => [
  family,
  { enumerable: true, get: () => tables[lang]?.[family] ?? zhCN[family as keyof Families] },
]);

/** The page's one catalogue. Read a text when it is shown: the language changes with every new editor. */
export const i18n = Object.defineProperties({ get }, Object.fromEntries(families)) as Families & { get: typeof get };

/** As `i18n.get`, and complains about an id that no table holds. */
export function t(id: string, values?: MessageValues): string {
  const text = get(id, values);
  if (text === id) console.error(`no locale value for key ${id}`);
  return text;
}

export function setLang(name?: string): void {
  lang = name || DEFAULT_LANG;
}

/** Lays texts over the current language's table, for the rest of the page's life. */
export function mergeLang(table: MessageTable): void {
  mergeLangs({ [lang]: table });
}

export function mergeLangs(tablesByLang: Record<string, MessageTable>): void {
  for (const [name, table] of Object.entries(tablesByLang)) merge((tables[name] ??= {}), table);
}
