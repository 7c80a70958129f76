export const TITLE_ELEMENT = /<title>(.*?)<\/title>/i;

export function removeTitleFromHtml(html: string): string {
  return html.replace(TITLE_ELEMENT, "");
}

/**
 * Prepares HTML for the converter. Without the envelope's marks it converts what is visible, and not a document that
 * the markup carries along.
 */
export function processHtmlForMarkdown(html: string): string {
  return removeTitleFromHtml(html)
    .replaceAll("orv-editor-doc::", "")
    .replaceAll("::orv-editor-doc", "")
    .replace(/<br \/>(<\/(?:p|h[1-6])>)/g, "$1");
}
