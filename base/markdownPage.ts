// A lite note is Markdown, but every stored body is a page: this is the frame around the text.

export function isLiteNote(type: string | undefined): boolean {
  return type === "lite" || !!type?.startsWith("lite/");
}

const PAGE_START = `<!DOCTYPE html>
<html>
  <head>
    <meta charset="utf-8" >
    <head></head>
  </head>
  <body>
    <pre>`;

const PAGE_END = `</pre>
  </body>
</html>`;

export function markdownToHtml(markdown: string): string {
  return PAGE_START + markdown.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;") + PAGE_END;
}

/** Empty for a page without a `pre` element. */
export function getMarkdownFromHtml(html: string): string {
  const start = html.indexOf("<pre>");
  const end = html.lastIndexOf("</pre>");
  if (start < 0 || start > end) return "";
  const escaped = html.slice(start + "<pre>".length, end);
  return escaped.replaceAll("&gt;", ">").replaceAll("&lt;", "<").replaceAll("&amp;", "&");
}
