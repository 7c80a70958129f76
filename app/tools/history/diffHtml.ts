import { diffArrays } from "diff";

/** Beyond so many differing words a comparison takes seconds, and shows little but colour. */
const MAX_EDITS = 3000;

/** What shows no text is one piece; so is a tag, an entity and a word. Scripts without spaces go by the character. */
const TOKEN =
  /<!--.*?-->|<(head|style|script|svg|textarea)\b.*?<\/\1\s*>|<[a-z/!](?:"[^"]*"|'[^']*'|[^"'>])*>|&#?\w+;|[\p{sc=Latin}\p{sc=Cyrillic}\p{sc=Greek}\d]+|\s+|./gisu;

/** On the marks themselves: the page that shows them drops style elements. */
const MARK_STYLES = {
  ins: "background-color:#c6ffc6;color:#000;text-decoration:none",
  del: "background-color:#ffc6c6;color:#000;text-decoration:line-through",
};

function isContent(token: string): boolean {
  return !token.startsWith("<") || /^<img\b/i.test(token);
}

/** The structure is that of the newer text: of what was removed only the content shows, and where its lines ended. */
function mark(tokens: string[], tag: "ins" | "del"): string {
  let [html, run] = ["", ""];
  const endRun = (lineEnd = "") => {
    html += run.trim() ? `<${tag} style="${MARK_STYLES[tag]}">${run}${lineEnd}</${tag}>` : tag === "ins" ? run : "";
    run = "";
  };
  for (const token of tokens) {
    if (isContent(token)) {
      run += token;
    } else if (tag === "ins") {
      endRun();
      html += token;
    } else if (/^<(br|\/(p|div|li|tr|h\d))\b/i.test(token)) {
      endRun("<br>");
    }
  }
  endRun();
  return html;
}

/** The newer HTML, with what it added in `ins` and what it removed in `del`. */
export function diffHtml(older: string, newer: string): string {
  const changes = diffArrays(older.match(TOKEN) ?? [], newer.match(TOKEN) ?? [], { maxEditLength: MAX_EDITS });
  if (!changes) return newer;
  return changes
    .map(({ value, added, removed }) => (added || removed ? mark(value, added ? "ins" : "del") : value.join("")))
    .join("");
}
