// Much of what people write looks like markup and is none: "3*4,50 and 2*1,20", "git checkout <branch>". Such signs are
// hidden from the lexer, each behind a character that no text holds.
import { SEPARATOR } from "./markdownSyntax.ts";

/** Which "<…>" are tags: on a page all, in a file what HTML has, in pasted text only a few. All others are text. */
export type TagScope = "page" | "file" | "pasted";
type TagRule = (tag: string) => boolean;
/** Gets a label in small letters, and all of the line. */
type DefinitionRule = (label: string, definition: string) => boolean;

/** What in a text is markup. All else that looks like it is text. */
export interface MarkupRules {
  isTag: TagRule;
  isDefinition: DefinitionRule;
}

const SIGNS = "\t<>\\$_*~[";
const FIRST_HIDDEN = 0xfdd2;

export function hide(text: string): string {
  return text.replace(/[\t<>\\$_*~[]/g, (sign) => String.fromCharCode(FIRST_HIDDEN + SIGNS.indexOf(sign)));
}

/** Whether anything is hidden. */
export function isHiding(text: string): boolean {
  return /[\ufdd2-\ufdda]/.test(text);
}

/** @param less What stands for a hidden "<". */
export function show(text: string, less = "<"): string {
  return text.replace(/[\ufdd2-\ufdda]/g, (hidden) => {
    const sign = SIGNS.charAt(hidden.charCodeAt(0) - FIRST_HIDDEN);
    return sign === "<" ? less : sign;
  });
}

const listOf = (names: string) => new Set(names.split(" "));

const ELEMENTS = listOf(
  "a abbr acronym address area article aside audio b base bdi bdo big blockquote body br button canvas caption center cite code col colgroup data datalist dd del details dfn dialog dir div dl dt em embed fieldset figcaption figure font footer form frame frameset h1 h2 h3 h4 h5 h6 head header hgroup hr html i iframe img input ins kbd label legend li link main map mark marquee menu meta meter nav nobr noframes noscript object ol optgroup option output p param picture pre progress q rp rt ruby s samp script search section select slot small source span strike strong style sub summary sup table tbody td template textarea tfoot th thead time title tr track tt u ul var video wbr svg circle defs ellipse g line path polygon polyline rect text tspan use",
);
const PASTED_ELEMENTS = listOf("br hr img sub sup");
/** They may stand alone. So may an "input", but only its attributes tell it from a word. */
const NEVER_CLOSED = listOf("br hr wbr p li dt dd tr td th thead tbody tfoot");

/** Behind the text of a link "<…>" is an address. */
const ESCAPE_OR_TAG = /\\[^]|(?<!\][(:]\s?)<(?:\/?[a-z][\w-]*(?::[a-z]+)?(?=[\s/>])[^<>]*>|!---->|!--|[!?])/gi;
const TAG_PARTS = /^<(\/?)([a-z][\w:-]*)([^]*)>$/i;
/** In the HTML that a file holds a backquote is text, and may have none to match it. */
const ESCAPE_OR_CODE = /\\[^]|^ {0,3}(`{3,}(?=[^`\n]*\n)|~{3,})[^]*?\n {0,3}\1|(`+)(?!`)[^\n]*?(?<!`)\2(?!`)/gm;

function readTag(tag: string) {
  const [, slash, name = "", attributes = ""] = TAG_PARTS.exec(tag) ?? [];
  return { name: name.toLowerCase(), isEnd: slash === "/", isTelling: /=|\/$/.test(attributes) };
}

/** "<source>" and "<title>" are elements, but also what somebody calls a file. Then no end follows. */
function createTagRule(markdown: string, scope: TagScope): TagRule {
  if (scope === "page" || !markdown.includes("<")) return () => true;
  const tags = markdown.replace(ESCAPE_OR_CODE, "").match(ESCAPE_OR_TAG)?.map(readTag) ?? [];
  const namesOf = (isEnd: boolean) => new Set(tags.filter((tag) => tag.isEnd === isEnd).map(({ name }) => name));
  const [begun, ended] = [namesOf(false), namesOf(true)];
  const elements = scope === "file" ? ELEMENTS : PASTED_ELEMENTS;
  return (tag) => {
    const { name, isEnd, isTelling } = readTag(tag);
    if (!name) return tag === SEPARATOR || (scope === "file" && tag === "<!--");
    if (!elements.has(name)) return false;
    return isTelling || NEVER_CLOSED.has(name) || (isEnd ? begun : ended).has(name);
  };
}

const DEFINITION_OR_LABEL = /^[^\p{L}[\]\n]*\[[^[\]]+\]:|\[((?:\\.|[^\\[\]])+)\]/gmu;
const TO_ADDRESS = /\]:\s*\S*(?:[/#<]|\w\.[a-z])/i;

/** Which lines "[label]: address" define a link. "[12:30]: lunch" and "[^1]: Smith" are text. */
function createDefinitionRule(markdown: string, scope: TagScope): DefinitionRule {
  if (scope === "page" || !markdown.includes("]:")) return () => true;
  const labels = new Set(
    Array.from(markdown.matchAll(DEFINITION_OR_LABEL), ([, label]) => label?.toLowerCase().replace(/\s+/g, " ")),
  );
  return (label, definition) => {
    const [isUsed, hasAddress] = [labels.has(label), TO_ADDRESS.test(definition)];
    return scope === "pasted" ? isUsed && hasAddress : hasAddress || (isUsed && !label.startsWith("^"));
  };
}

export function createMarkupRules(markdown: string, scope: TagScope): MarkupRules {
  return { isTag: createTagRule(markdown, scope), isDefinition: createDefinitionRule(markdown, scope) };
}

/** What a rule finds is hidden. It is tried where the text holds its sign. */
const RULES: [sign: string, plain: RegExp][] = [
  // 2*3, COUNT(*), '*.txt', rm *.txt dist/*
  ["*", /\*(?:(?<=\d.)(?=\d)|(?<=[([].)(?=[)\]])|(?<=['" ].)(?=\.[a-z\d.]+['" ]))/g],
  // /* header */, but not the ends of **bread /** wine
  ["*", /(?<=(?:^|\s)\/)\*+(?=\s|$)(?<!\*[^\s*/][^*\n]*\/\*+)|(?<=\s)\*+(?=\/(?:\s|$))(?!\/[^*\n]*[^\s*/]\*)/gm],
  // src/**/*.ts, **/*.md, a/*/b
  ["*", /(?<=\/)\*{1,2}(?=\/|\.\w)|(?<![^\s"'(])\*\*(?=\/\*)/g],
  // SELECT a.*, b.*
  ["*", /(?<![*\w])\w+\.\*(?:, *\w+\.\*)+/g],
  // __init__.py, __init__(self)
  ["__", /(?<![\w\\])__[a-z\d]+(?:_[a-z\d]+)*__(?=[./]\w|\(| =)/g],
  // x == "__main__", ["__init__"], getattr(x, "__name__"), "__type__": 1, but not the word "__so__"
  ["__", /(?<=(?:=|["']:|(?:\[|\w\()[^()[\]\n]{0,50}) ?["'])__\w+__(?=["'])|(?<=["'])__\w+__(?=["']: ?["'\d{[])/g],
  // ^_^ -_- >_<
  ["_", /(?<=([-^=;>]))_(?=\1|<)/g],
  // 20$-30$
  ["$", /(?<=\d)\$[-–~+*/=]\d[\d.,]*\$/g],
  // ~~~ Happy birthday ~~~
  ["~~~", /^[ \t]*~{3,}(?=[^~\n]+~)/gm],
  // handlers[i](event)
  ["](", /\[(?<=[\w)\]].)(?=[^[\]\n]*\]\([^()\n./:#]*\))/g],
];

/** b*c + d*e and x**2 + y**2, but not *in*side, nor in*si*de: the factors hold a blank. */
const EMPHASIS_OR_PRODUCT =
  /\*(?:(?<![a-z\d)].)(?=\S)[^*\n]*(?<=\S)\*|(?<=[a-z\d)].)(?:(?=[a-z\d])([^*\n]*)(?<=[a-z\d])\*(?=[a-z\d])|\*(?=\d)([^*\n]*)(?<=[a-z\d)])\*\*(?=\d)))/gi;

/** C:\Users\ann\.ssh, D:\_old and \\server\c$\temp, but not one that is written with escapes: D:\\photos\_old. */
const WINDOWS_PATH = /(?<![\p{L}\p{N}\\])(?:[a-z]:|(?<!\b[a-z]:)\\\\[\w.-]+)(?=\\[._]?[\p{L}\p{N}])(?:\\[^\\\s`]*)+/giu;
/** What a path hides. Any other "$" at its end may be that of a formula: $f:\R\to\R$ looks like a path. */
const PATH_SIGN = /\\\$?|(?<=\w)\$(?=[\\\w])|(?<=^\\\\[\w.-]+\\\w+)\$/g;

/** >= 5 and, where no other line is quoted, >5 people. */
const GREATER = /^(?<!^[ \t]*>[^\n]*\n)([ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+)?)>(?=\d(?![^\n]*\n[ \t]*>)|=)/gm;

export function hidePlainSigns(markdown: string, isTag: TagRule): string {
  let text = markdown;
  if (text.includes("<"))
    text = text.replace(ESCAPE_OR_TAG, (tag) => (tag[0] === "\\" || isTag(tag) ? tag : hide("<") + tag.slice(1)));
  if (text.includes(">")) text = text.replace(GREATER, (_start, before: string) => before + hide(">"));
  if (text.includes("\\")) text = text.replace(WINDOWS_PATH, (path) => path.replace(PATH_SIGN, hide));
  for (const [sign, plain] of RULES) if (text.includes(sign)) text = text.replace(plain, hide);
  if (!text.includes("*")) return text;
  return text.replace(EMPHASIS_OR_PRODUCT, (match, factors = "", powers = "") =>
    `${String(factors)}${String(powers)}`.includes(" ") ? match.replaceAll("*", hide) : match,
  );
}
