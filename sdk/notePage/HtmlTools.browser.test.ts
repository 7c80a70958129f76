import { expect, test } from "vitest";
import { HtmlTools } from "./HtmlTools.ts";

/** What the browser's own parser finds in a page that could run or redirect the page's scripts. */
function findThreats(page: string): string[] {
  const threats: string[] = [];
  const frame = document.body.appendChild(document.createElement("iframe"));
  // Parsed in a document with scripting on, where the content of "noscript" is text, but never attached.
  const root = frame.contentDocument?.createElement("html") ?? expect.unreachable();
  root.innerHTML = page;
  for (const element of root.querySelectorAll("*")) {
    const isOwnScript = element.getAttribute("src")?.startsWith("/orvDocument/");
    if (element.localName === "base" || (element.localName === "script" && !isOwnScript))
      threats.push(element.localName);
    for (const { name, value } of element.attributes) {
      if (/^on|^srcdoc$/.test(name) || URL.parse(value)?.protocol === "javascript:") threats.push(`${name}=${value}`);
    }
  }
  frame.remove();
  return threats;
}

const HANDLER = "<img onerror=alert(1)>";

test.each([
  `<!-->${HANDLER}-->`,
  `<!--->${HANDLER}-->`,
  `<!-- --!>${HANDLER}-->`,
  ...["style", "title", "textarea", "noscript", "xmp", "iframe"].map(
    (tag) => `<${tag}><!--</${tag}>${HANDLER}--></${tag}>`,
  ),
  `<noscript><p title="</noscript>${HANDLER}">`,
  `<svg><![CDATA[><!--]]><p>${HANDLER}--><script>alert(1)</script>`,
  "<scr<script></script>ipt>alert(1)</scr<script></script>ipt><script>alert(2)</script>",
  "<script>alert(1)",
  "<x/onclick=alert(1)>",
  '<a href="javascript://javascript://javascript:alert(1)">',
  '<a href="JavaScript://%0aalert(1)"><a href="javascript://javascript:alert(1)//">',
  '<a href="java&#115;cript&colon;alert(1)"><a href="java\tscript:alert(1)"><a href="\u0001javascript:alert(1)">',
  '<form action="java&Tab;script:alert(1)"><input type=submit formaction="javascript:alert(1)">',
  '<svg><a xlink:href="javascript:alert(1)"><set attributeName=href to="&#1;java&NewLine;script:alert(1)"/>',
  '<iframe srcdoc="&lt;script&gt;alert(1)&lt;/script&gt;"></iframe>',
  '<base href="https://evil.example/">',
])("nothing can run in the page of %j", async (html) => {
  expect(findThreats(html)).not.toEqual([]);
  expect(findThreats(await HtmlTools.html2result(html, new URLSearchParams()))).toEqual([]);
});
