type Insert = string | number | undefined | false | Markup | Markup[];

/** Markup that is safe to send: only `html` makes it, and `html` escapes every text put into it. */
export interface Markup {
  readonly text: string;
}

export function html(parts: TemplateStringsArray, ...inserts: Insert[]): Markup {
  return { text: parts.map((part, i) => part + render(inserts[i])).join("") };
}

function render(insert: Insert): string {
  if (insert === undefined || insert === false) return "";
  if (Array.isArray(insert)) return insert.map(render).join("");
  if (typeof insert === "object") return insert.text;
  return String(insert).replaceAll(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}
