// The ids and names of these style elements are read by the note page's scripts: "unsave" ones are never saved.

const FONTS = [
  "-apple-system",
  "BlinkMacSystemFont",
  '"Segoe UI"',
  "system-ui",
  '"PingFang SC"',
  '"Hiragino Sans GB"',
  '"Microsoft YaHei"',
  '"Noto Sans CJK SC"',
  "sans-serif",
].join(", ");

/**
 * Stored with the note. A change would put the old rules into the text of an older note in which two devices write at
 * once when only one of them has been updated.
 */
const DEFAULT_STYLE = `<style id="orv_custom_css">
html, .orv-editor-body { font-size: 12pt; }
.orv-editor-body { font-family: ${FONTS}; line-height: 1.6; margin: 0 auto; padding: 20px 16px; position: relative; }
html .orv-editor-body { padding-left: 48px; padding-right: 48px; }
.orv-editor-body :is(h1, h2, h3, h4, h5, h6) { margin: 20px 0 10px; padding: 0; font-weight: bold; }
.orv-editor-body h1 { font-size: 20pt; }
.orv-editor-body h2 { font-size: 18pt; }
.orv-editor-body h3 { font-size: 15pt; }
.orv-editor-body h4 { font-size: 14pt; }
.orv-editor-body :is(h5, h6) { font-size: 12pt; }
.orv-editor-body h6 { color: #777; }
.orv-editor-body :is(div, p, ul, ol, dl, li, blockquote, table, pre) { margin: 8px 0 0; }
.orv-editor-body :is(ul, ol) { padding-left: 32px; }
.orv-editor-body ol.orv-list-level1 > li { list-style-type: decimal; }
.orv-editor-body ol.orv-list-level2 > li { list-style-type: lower-latin; }
.orv-editor-body ol.orv-list-level3 > li { list-style-type: lower-roman; }
.orv-editor-body img { max-width: 100%; height: auto !important; }
.orv-editor-body table { border-collapse: collapse; border: 1px solid #a7afbc; }
.orv-editor-body :is(td, th) { box-sizing: border-box; height: 28px; padding: 4px 8px; border: 1px solid #a7afbc; }
.orv-editor-body .orv-image-container { display: inline-flex; flex-direction: column; align-items: center; max-width: 100%; }
.orv-editor-body .orv-image-title { color: #777; font-size: 10pt; text-align: center; }
.orv-editor-body input[type="checkbox"] { margin: 0 8px 0 0; }
.orv-hide { display: none !important; }
html :is(body, main).orv-editor-outline > * { --indent: calc(var(--level, 0) * 28px); position: relative; margin: 0; padding: 3px 0 3px calc(var(--indent) + 28px); background: repeating-linear-gradient(to right, transparent 0 13px, #8884 13px 14px, transparent 14px 28px) 0 0 / var(--indent) 100% no-repeat; }
.orv-editor-outline > *::before { content: ""; position: absolute; top: 0.8em; left: calc(var(--indent) + 11px); width: 6px; height: 6px; border-radius: 50%; background: #7c889c; }
.orv-editor-outline > .parent::after { content: ""; position: absolute; top: calc(0.8em + 1px); left: calc(var(--indent) - 6px); border: 5px solid transparent; border-top-color: #888; transform-origin: 50% 25%; opacity: 0; cursor: pointer; transition: transform 200ms; }
.orv-editor-outline > .parent:hover::after { opacity: 1; }
.orv-editor-outline > .collapsed::before { box-shadow: 0 0 0 4px #8884; }
.orv-editor-outline > .parent.collapsed::after { transform: rotate(-90deg); opacity: 1; }
.orv-editor-outline > .completed { color: #8b95a5; text-decoration: line-through; }
.orv-editor-outline > [data-heading] { font-weight: bold; }
.orv-editor-outline > [data-heading="1"] { font-size: 20pt; }
.orv-editor-outline > [data-heading="2"] { font-size: 18pt; }
.orv-editor-outline > [data-heading="3"] { font-size: 15pt; }
.orv-editor-outline > [data-heading="4"] { font-size: 14pt; }
</style>`;

/** A size in points Chromium would write into each line that becomes a list, and a later heading would keep it. */
const BODY_STYLE = `<style name="orv_unsave_style">
html, .orv-editor-body { font-size: 16px; }
body, html .orv-editor-body { font-family: ${FONTS}; line-height: 1.6; padding-top: 12px; padding-bottom: 24px; padding-left: 16px; }
body > :first-child { margin-top: 0 !important; }
a { color: #448aff; }
</style>`;

const CLIPPED_STYLE = `<style orv_style="orv_unsave_style">
body { height: auto !important; min-height: 100vh; min-width: 0 !important; max-width: none !important; }
img { max-width: 100%; }
</style>`;

/** Removed by the page's main script once it is ready, so that the reader never sees a half-prepared note. */
const LOADING_STYLE = `<style id="note-loading" name="orv_unsave_style">body { opacity: 0; }</style>`;

function spacingStyle(spacingPx: number): string {
  const margins = (tags: string, top: number, bottom: number) =>
    `body :is(${tags}), .orv-editor-body :is(${tags}) ` +
    `{ margin-top: ${spacingPx * top}px; margin-bottom: ${spacingPx * bottom}px; }`;
  return `<style id="note_setting_p_spacing" name="orv_unsave_style">
${margins("div, p, ul, ol, dl", 1, 0.5)}
${margins("li", 0.25, 0)}
${margins("h1, h2", 1.5, 0.5)}
${margins("h3, h4", 1.25, 0.5)}
${margins("h5, h6", 1, 0.5)}
body :is(h1, h2, h3, h4, h5, h6), .orv-editor-body :is(h1, h2, h3, h4, h5, h6) { font-weight: 500; }
</style>`;
}

/** The style elements of a note that was written in the application. */
export function ordinaryNoteStyles(spacingPx: number): string {
  return DEFAULT_STYLE + BODY_STYLE + spacingStyle(spacingPx) + LOADING_STYLE;
}

/** A clipped web page brings its own look and is only made to fit the window. */
export const CLIPPED_NOTE_STYLES = CLIPPED_STYLE + LOADING_STYLE;
