import { renderAsync } from "docx-preview";
import { type Unzipped, zipSync } from "fflate";
import { prepareDocument, SOUND_STYLE } from "./prepareDocument.ts";

const DOCUMENT_LOOKS = `
  body { margin: 0; background: #d4d4d4; }
  /* A page is as wide as on paper, and shrinks where there is less room. */
  .docx-wrapper { zoom: min(1, calc(100vw / 850px)); padding: 20px 0 0 !important; background: none !important; }
  .docx-wrapper > section.docx { margin-bottom: 20px !important; box-shadow: 0 1px 4px #0004 !important; }
  span:has(> .docx_${SOUND_STYLE}) { display: ruby; }
  .docx_${SOUND_STYLE} { display: ruby-text; font-size: 50%; }`;

export async function drawDocument(files: Unzipped): Promise<string> {
  prepareDocument(files);
  const body = document.createElement("div");
  const styles = document.createElement("div");
  await renderAsync(zipSync(files, { level: 0 }), body, styles, { useBase64URL: true });
  // Some programs store a whole page as it is.
  for (const frame of body.querySelectorAll("iframe"))
    frame.replaceWith(...new DOMParser().parseFromString(frame.srcdoc, "text/html").body.childNodes);
  return `${styles.innerHTML}<style>${DOCUMENT_LOOKS}</style>${body.innerHTML}`;
}
