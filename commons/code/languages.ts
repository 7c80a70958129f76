export interface Language {
  /** Shown in the picker. */
  name: string;
  /** Given to the highlighter and written to Markdown. */
  key: string;
  aliases?: readonly string[];
}

const PLAIN_TEXT = "Plain Text";

/** In the picker's order: the common languages, a separator, then the rest. The first row that matches wins. */
export const LANGUAGES: readonly Language[] = [
  { name: "Plain Text", key: "plain text", aliases: ["text", "txt"] },
  { name: "JavaScript", key: "javascript", aliases: ["js", "jsx", "mjs", "cjs"] },
  { name: "Python", key: "python", aliases: ["py", "gyp", "ipython"] },
  { name: "Java", key: "java", aliases: ["jsp"] },
  { name: "Go", key: "go", aliases: ["golang"] },
  { name: "Ruby", key: "ruby", aliases: ["rb", "gemspec", "podspec", "thor", "irb"] },
  { name: "TypeScript", key: "typescript", aliases: ["ts"] },
  { name: "HTML", key: "html", aliases: ["html", "xhtml"] },
  { name: "CSS", key: "css" },
  { name: "C/C++", key: "clike", aliases: ["c", "cpp", "cc", "h", "c++", "h++", "hpp", "hh", "hxx", "cxx"] },
  { name: "PHP", key: "php", aliases: ["php", "php3", "php4", "php5", "php6", "php7", "php8"] },
  { name: "C#", key: "csharp", aliases: ["cs", "c#"] },
  { name: "Scala", key: "scala" },
  { name: "Shell", key: "bash", aliases: ["console"] },
  { name: "Dart", key: "dart" },
  { name: "Rust", key: "rust", aliases: ["rs"] },
  { name: "Kotlin", key: "kotlin" },
  { name: "Swift", key: "swift" },
  { name: "PowerShell", key: "powershell", aliases: ["ps", "ps1"] },
  { name: "Groovy", key: "groovy" },
  { name: "-", key: "-" },
  { name: "ABAP", key: "abap" },
  { name: "ActionScript", key: "actionscript" },
  { name: "Ada", key: "ada" },
  { name: "AppleScript", key: "applescript", aliases: ["osascript"] },
  { name: "Arduino", key: "arduino" },
  { name: "ASP.NET (C#)", key: "aspnet" },
  { name: "Atom", key: "atom", aliases: ["atom"] },
  { name: "AutoHotkey", key: "autohotkey", aliases: ["ahk"] },
  { name: "AutoIt", key: "autoit" },
  { name: "Bash", key: "bash", aliases: ["sh", "zsh"] },
  { name: "BASIC", key: "basic" },
  { name: "Batch", key: "batch" },
  { name: "Clojure", key: "clojure", aliases: ["clj"] },
  { name: "CoffeeScript", key: "coffeescript", aliases: ["coffee", "cson", "iced"] },
  { name: "D", key: "d" },
  { name: "Diff", key: "diff" },
  { name: "Docker", key: "docker", aliases: ["docker"] },
  { name: "EditorConfig", key: "editorconfig" },
  { name: "Elixir", key: "elixir" },
  { name: "Elm", key: "elm" },
  { name: "ERB", key: "erb" },
  { name: "Erlang", key: "erlang", aliases: ["erl"] },
  { name: "F#", key: "fsharp" },
  { name: "Fortran", key: "fortran", aliases: ["f90", "f95"] },
  { name: "GraphQL", key: "graphql" },
  { name: "Haskell", key: "haskell", aliases: ["hs"] },
  { name: "Haxe", key: "haxe" },
  { name: "JSON", key: "json" },
  { name: "Julia", key: "julia" },
  { name: "Web App Manifest", key: "json" },
  { name: "LaTeX", key: "latex", aliases: ["TeX"] },
  { name: "TeX ", key: "latex" },
  { name: "ConTeXt", key: "latex" },
  { name: "Less", key: "less" },
  { name: "Lisp", key: "lisp" },
  { name: "LiveScript", key: "livescript" },
  { name: "Lua", key: "lua" },
  { name: "Makefile", key: "makefile", aliases: ["mk", "mak", "make"] },
  { name: "Markdown", key: "markdown", aliases: ["md", "mkdown", "mkd"] },
  { name: "Markup templating", key: "markup-templating" },
  { name: "Mathematica", key: "mathematica", aliases: ["wolfram", "nb", "wl"] },
  { name: "MathML", key: "mathml" },
  { name: "MATLAB", key: "matlab" },
  { name: "NASM", key: "nasm" },
  { name: "nginx", key: "nginx", aliases: ["nginxconf"] },
  { name: "Objective-C", key: "objectivec", aliases: ["m", "mm"] },
  { name: "OCaml", key: "ocaml", aliases: ["ml"] },
  { name: "Object Pascal", key: "pascal" },
  { name: "Pascal", key: "pascal", aliases: ["dpr", "dfm", "pas", "pascal", "freepascal", "lazarus", "lpr", "lfm"] },
  { name: "Perl", key: "perl", aliases: ["pl", "pm"] },
  { name: "PL/SQL", key: "plsql" },
  { name: "Prolog", key: "prolog" },
  { name: "Puppet", key: "puppet" },
  { name: "PureScript", key: "purescript" },
  { name: "QML", key: "qml", aliases: ["qt"] },
  { name: "R", key: "r" },
  { name: "Racket", key: "racket" },
  { name: "React JSX", key: "jsx" },
  { name: "React TSX", key: "tsx" },
  { name: "Reason", key: "reason" },
  { name: "reStructuredText", key: "rest" },
  { name: "RSS", key: "rss", aliases: ["rss", "atom"] },
  { name: "Sass (Sass)", key: "sass" },
  { name: "Sass (Scss)", key: "scss" },
  { name: "Smalltalk", key: "smalltalk", aliases: ["st"] },
  { name: "Splunk SPL", key: "splunk-spl" },
  { name: "SQL", key: "sql" },
  { name: "SSML", key: "ssml" },
  { name: "SVG", key: "svg", aliases: ["svg"] },
  { name: "Tcl", key: "tcl", aliases: ["tk"] },
  { name: "Textile", key: "textile" },
  { name: "TypoScript", key: "typoscript", aliases: ["tsconfig"] },
  { name: "Vala", key: "vala" },
  { name: "VB.Net", key: "vbnet" },
  { name: "Verilog", key: "verilog", aliases: ["v", "sv", "svh"] },
  { name: "VHDL", key: "vhdl" },
  { name: "vim", key: "vim" },
  { name: "VBA", key: "visual-basic" },
  { name: "Visual Basic", key: "visual-basic" },
  { name: "Wiki markup", key: "wiki" },
  { name: "YAML", key: "yaml", aliases: ["yml", "YAML"] },
  { name: "XQuery", key: "xquery" },
  { name: "XML", key: "xml", aliases: ["xml"] },
];

/** Of the languages that share a word, the first has it. */
const LANGUAGE_BY_WORD = new Map(
  LANGUAGES.toReversed().flatMap((language) =>
    [language.name.toLowerCase(), language.key, ...(language.aliases ?? [])].map((word) => [word, language] as const),
  ),
);

function findLanguage(input: string | null | undefined): Language | undefined {
  // Not the locale's lower case: in Turkish "AutoIt" would stop matching its key.
  return input ? LANGUAGE_BY_WORD.get(input.toLowerCase()) : undefined;
}

/** The key for a name, key or file extension; "Plain Text" when there is none. */
export function getLanguageKeyByInput(input?: string | null): string {
  return findLanguage(input)?.key ?? PLAIN_TEXT;
}

export function getLanguageNameByInput(input?: string | null): string {
  return findLanguage(input)?.name ?? PLAIN_TEXT;
}
