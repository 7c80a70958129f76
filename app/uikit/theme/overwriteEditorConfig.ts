/** The editor's look, as far as a page may set it. */
export interface EditorConfig {
  fontFamily?: string;
  /** Pixels. */
  fontSize?: number;
  /** First-line indent in half font sizes. */
  textIndent?: number;
  /** A multiple of `fontSize`, which must be given with it. */
  lineHeight?: number;
  /** Pixels between blocks. */
  paragraphSpacing?: number | string;
  textColor?: string;
  /** Per cent of the editor's width. */
  textWidth?: number;
  /** A CSS length. */
  editorWidth?: string;
  editorBackgroundColor?: string;
  editorColor?: string;
  editorCodeBgColor?: string;
  editorTableBgColor?: string;
  editorBorderColor?: string;
}

const textVariables: Record<string, string> = {
  textColor: "--text-font-color",
  editorWidth: "--editor-width",
  editorBackgroundColor: "--editor-bg-color",
  editorColor: "--editor-color",
  editorCodeBgColor: "--editor-code-bg-color",
  editorTableBgColor: "--editor-table-bg-color",
  editorBorderColor: "--editor-border-color",
};

/** Each margin as a multiple of the paragraph spacing. */
const marginFactors = {
  "block-margin-top": 1,
  "block-margin-bottom": 0.5,
  "table-block-margin-top": 1.5,
  "block-title-margin-bottom": 1.5,
  "block-list-margin-bottom": 0.25,
  "block-h1-margin-top": 1.5,
  "block-h1-margin-bottom": 0.5,
  "block-h2-margin-top": 1.5,
  "block-h2-margin-bottom": 0.5,
  "block-h3-margin-top": 1.25,
  "block-h3-margin-bottom": 0.5,
  "block-h4-margin-top": 1.25,
  "block-h4-margin-bottom": 0.5,
  "block-h5-margin-top": 1,
  "block-h5-margin-bottom": 0.5,
};

function marginDeclarations(spacing: number): string[] {
  const insideTables = (spacing / 3).toFixed(2);
  return [
    ...Object.entries(marginFactors).map(([name, factor]) => `--editor-${name}: ${spacing * factor}px`),
    `--editor-block-table-sub-block-margin-top: ${insideTables}px`,
    `--editor-block-table-sub-block-margin-bottom: ${insideTables}px`,
  ];
}

function asNumber(key: string, value: unknown): number {
  if (typeof value !== "number") throw new TypeError(`${key} must be a number`);
  return value;
}

function declarationsOf(key: string, value: unknown, config: EditorConfig): string[] {
  switch (key) {
    case "fontFamily":
      return [`--text-font-family: '${String(value)}'`];
    case "fontSize":
      return [`--editor-font-size: ${String(value)}px`];
    case "textIndent":
      return [`--editor-block-text-indent: ${String(value)}`];
    case "lineHeight":
      return [`--text-line-height: ${Math.floor(asNumber(key, value) * asNumber("fontSize", config.fontSize))}px`];
    case "paragraphSpacing":
      return marginDeclarations(Number.parseInt(String(value), 10));
    case "textWidth":
      return [`--editor-container-padding: ${(100 - asNumber(key, value)) / 2}%`];
  }
  const variable = textVariables[key];
  if (!variable) return [];
  if (typeof value !== "string") throw new TypeError(`${key} must be a text`);
  return [`${variable}: ${value}`];
}

/** Writes the editor's style variables into the style element of that id, which is made on first use. */
export function overwriteEditorConfig(
  config: EditorConfig,
  styleId = "editor-overwrite",
  selector = ":root,div.editor-main",
): void {
  const declarations = Object.entries(config)
    .filter(([, value]) => value !== undefined)
    .flatMap(([key, value]) => declarationsOf(key, value, config));
  const style = document.getElementById(styleId) ?? Object.assign(document.createElement("style"), { id: styleId });
  style.textContent = `${selector} { ${declarations.map((declaration) => `${declaration};`).join("")} }`;
  if (!style.isConnected) document.head.append(style);
}
