const OPERATORS = new Map(Object.entries({ "∑": "sum", "∏": "prod", "∫": "int", "×": "times", "÷": "div", "±": "pm" }));
const FUNCTIONS =
  /^(?:arc(?:cos|sin|tan)|arg|cosh?|cot|de[gt]|dim|exp|gcd|inf|ker|lim(?:inf|sup)?|ln|log|max|min|sinh?|sup|tanh?)$/;
const FONTS = new Map([
  ["normal", "mathrm"],
  ["bold", "mathbf"],
  ["bold-italic", "boldsymbol"],
  ["double-struck", "mathbb"],
  ["fraktur", "mathfrak"],
  ["monospace", "mathtt"],
  ["sans-serif", "mathsf"],
  ["script", "mathcal"],
]);
/** Round and square ones, and a line, have no other name in TeX. */
const FENCES = new Map([
  ["{", "\\{"],
  ["}", "\\}"],
  ["∣", "|"],
  ["∥", "\\|"],
  ["‖", "\\|"],
  ["⟨", "<"],
  ["⟩", ">"],
  ["⌈", "\\lceil "],
  ["⌉", "\\rceil "],
  ["⌊", "\\lfloor "],
  ["⌋", "\\rfloor "],
]);
const SIZES = ["big", "Big", "bigg", "Bigg"];
/** Above one sign, and above more. What is called "over…" is called "under…" below them. */
const ACCENTS = new Map([
  ["ˆ", ["hat", "widehat"]],
  ["˜", ["tilde", "widetilde"]],
  ["ˉ", ["bar", "overline"]],
  ["¯", ["bar", "overline"]],
  ["‾", ["overline"]],
  ["―", ["overline"]],
  ["\\_", ["overline"]],
  ["⃗", ["vec", "overrightarrow"]],
  ["→", ["vec", "overrightarrow"]],
  ["˙", ["dot"]],
  ["¨", ["ddot"]],
  ["⏞", ["overbrace"]],
  ["⏟", ["overbrace"]],
]);
const ENCLOSURES = new Map([
  ["box", "\\boxed"],
  ["updiagonalstrike", "\\cancel"],
]);
/** In words, some pages draw "ö" as "o" and "¨". */
const LETTER_MARKS = new Map(
  Object.entries({ "¨": "\u0308", ˊ: "\u0301", ˋ: "\u0300", ˆ: "\u0302", "˜": "\u0303", ˇ: "\u030c", "¸": "\u0327" }),
);
/** Stands between a function's name and what it is applied to. */
const APPLIES = "\u2061";

const withoutBlanks = (text: string) => text.replace(/[\s\u2061-\u2064]/g, "");
/** What can't be escaped has a sign of the same look. */
const LOOKALIKES = new Map(Object.entries({ "\\": "∖", "^": "ˆ", "~": "˜" }));
const escape = (text: string) =>
  text.replace(/[\\^~]/g, (sign) => LOOKALIKES.get(sign) ?? "").replace(/[%$#&_{}]/g, "\\$&");

/** Signs without a command here may stand in TeX as they are. */
function writeSign(sign: Element): string {
  const text = withoutBlanks(sign.textContent).replace("−", "-");
  const name = OPERATORS.get(text) ?? FUNCTIONS.exec(text)?.[0];
  if (name) return `\\${name} `;
  const fence = FENCES.get(text) ?? (/^[()[\]|]$/.test(text) ? text : undefined);
  const size = SIZES[Math.round(Number.parseFloat(sign.getAttribute("minsize") ?? "0") / 0.6) - 2];
  if (fence && size) return `\\${size}${fence}`;
  // Lines around a value, which are relations otherwise.
  if (/^[∣∥‖]$/.test(text) && sign.matches("mi, [stretchy=false], [data-mjx-texclass=ORD]")) return fence ?? "";
  const isWord = /^\p{L}{2}/u.test(text);
  const isFunction = isWord && (sign.localName === "mo" || sign.nextElementSibling?.textContent === APPLIES);
  const font = isFunction ? "operatorname" : FONTS.get(sign.getAttribute("mathvariant") ?? (isWord ? "normal" : ""));
  const tex = sign.localName === "mn" ? escape(text).replaceAll(",", "{,}") : escape(text);
  return font && /[\p{L}\d]/u.test(text) ? `\\${font}{${tex}}` : tex;
}

/** Fences grow with what stands between them, and TeX wants both. */
function writeRow(row: Element, parts: string[]): string {
  const [open, close] = [row.firstElementChild, row.lastElementChild].map((end) => {
    const text = end?.matches("mo:not([stretchy=false], [minsize])") ? end.textContent : " ";
    return /^[()[\]|]?$/.test(text) ? text : FENCES.get(text);
  });
  const isPair = open !== undefined && close !== undefined;
  const isBrace = (open ?? close) !== undefined && parts.length === 2 && row.querySelector(":scope > mtable");
  if (parts.length < 2 || !(isPair || isBrace)) return parts.join("");
  return `\\left${open || "."}${parts.slice(open ? 1 : 0, close ? -1 : undefined).join("")}\\right${close || "."}`;
}

function writeTable(table: Element, rows: string[]): string {
  const columns = (table.getAttribute("columnalign") ?? "").split(" ");
  const lines = (table.getAttribute("columnlines") ?? "").split(" ");
  const isArray = columns[0] === "left" || lines.includes("solid");
  const name = isArray ? "array" : columns[0] === "right" ? "aligned" : "matrix";
  const letters = columns.map((column, at) => (/^[lr]/.exec(column)?.[0] ?? "c") + (lines[at] === "solid" ? "|" : ""));
  return `\\begin{${name}}${isArray ? `{${letters.join("")}}` : ""}${rows.join("\\\\")}\\end{${name}}`;
}

/** What takes a script, or an accent for one sign, without braces. */
const UNIT = /^(?:[^\\]|[\d.]+|\\[a-z]+(?: |\{[^{}]*\}))$/iu;

function writeAccent(side: "over" | "under", mark: string, tex: string): string {
  const letter = /^\\text\{(\p{L})\}$/u.exec(tex)?.[1];
  const letterMark = LETTER_MARKS.get(mark);
  if (letter && letterMark) return `\\text{${(letter + letterMark).normalize()}}`;
  const names = ACCENTS.get(mark);
  const name = UNIT.test(tex) ? names?.[0] : names?.at(-1);
  return `\\${name?.replace("over", side) ?? `${side}set{${mark}}`}{${tex}}`;
}

function writeScripts(kind: string, [base = "", ...marks]: string[]): string {
  const [below = "", above = ""] = /sub|under/.test(kind) ? marks : ["", ...marks];
  if (kind.startsWith("ms") || /^\\[a-z]+ $/.test(base)) {
    const put = (sign: string, mark: string) => mark && sign + (/^[^\\]$/u.test(mark) ? mark : `{${mark}}`);
    return (UNIT.test(base) ? base.trim() : `{${base}}`) + put("_", below) + put("^", above);
  }
  const lower = below ? writeAccent("under", below, base) : base;
  return above ? writeAccent("over", above, lower) : lower;
}

function writeSpace(space: Element): string {
  if (space.matches("[linebreak=newline]")) return "\\\\";
  const width = Number.parseFloat(space.getAttribute("width") ?? "0");
  return width > 0.5 ? "\\quad " : width <= 0 ? "" : "\\,";
}

function write(element: Element): string {
  // Two columns that only centre the lines.
  const children = [...element.children].filter((child) => !child.matches(".mtr-glue, .mml-eqn-num:empty"));
  const parts = children.map(write);
  const [first = "", second = ""] = parts;
  switch (element.localName) {
    case "semantics":
      return first;
    case "mtext":
      return withoutBlanks(element.textContent) ? `\\text{${escape(element.textContent)}}` : "\\,";
    case "mspace":
      return writeSpace(element);
    case "mphantom":
      return element.closest("[width^='0']") ? "{}" : `\\phantom{${parts.join("")}}`;
    case "menclose":
      return `${ENCLOSURES.get(element.getAttribute("notation") ?? "") ?? ""}{${parts.join("")}}`;
    case "mfenced": {
      const [open, close] = [element.getAttribute("open") ?? "(", element.getAttribute("close") ?? ")"];
      return `\\left${FENCES.get(open) ?? (open || ".")}${parts.join(",")}\\right${FENCES.get(close) ?? (close || ".")}`;
    }
    case "mfrac":
      return element.matches("[linethickness^='0']") ? `{${first}\\atop ${second}}` : `\\frac{${first}}{${second}}`;
    case "msqrt":
      return `\\sqrt{${parts.join("")}}`;
    case "mroot":
      return `\\sqrt[${second}]{${first}}`;
    case "mtr":
      return parts.join("&");
    case "mlabeledtr":
      return [...parts.slice(1), first].join("&");
    case "mtable":
      return writeTable(element, parts);
    case "mmultiscripts": {
      const at = children.findIndex((child) => child.localName === "mprescripts");
      if (at < 0) return writeScripts("msubsup", parts);
      return writeScripts("msubsup", ["", ...parts.slice(at + 1)]) + writeScripts("msubsup", parts.slice(0, at));
    }
    case "msub":
    case "msup":
    case "msubsup":
    case "munder":
    case "mover":
    case "munderover":
      return writeScripts(element.localName, parts);
    default:
      return children.length > 0 ? writeRow(element, parts) : writeSign(element);
  }
}

/** Writes MathML as TeX, and words whose letters come one by one in one piece. */
export function mathToTex(math: Element): string {
  return write(math).replace(/(\\(?:math[a-z]+|text)\{)[^{}]*\}(?:\1[^{}]*\})+/g, (words, font: string) =>
    words.replaceAll(`}${font}`, ""),
  );
}
