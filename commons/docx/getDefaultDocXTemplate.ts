import { strToU8, zipSync } from "fflate";

const OFFICE = "http://schemas.openxmlformats.org";
const WORD_NAMESPACE = `xmlns:w="${OFFICE}/wordprocessingml/2006/main"`;
const WORD_TYPE = "application/vnd.openxmlformats-officedocument.wordprocessingml";
const HEADING_HALF_POINTS = [40, 34, 30, 26, 24, 22, 22, 22];
const CODE_FONT = '<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas" w:cs="Consolas"/>';
const CODE_SHADING = '<w:shd w:val="clear" w:color="auto" w:fill="F3F4F6"/>';

function paragraphStyle(id: string, name: string, paragraph: string, run = ""): string {
  return `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="Normal"/><w:qFormat/>
    <w:pPr>${paragraph}</w:pPr><w:rPr>${run}</w:rPr></w:style>`;
}

function characterStyle(id: string, name: string, run: string): string {
  return `<w:style w:type="character" w:styleId="${id}"><w:name w:val="${name}"/><w:rPr>${run}</w:rPr></w:style>`;
}

function writeStyles(): string {
  const headings = HEADING_HALF_POINTS.map((size, index) =>
    paragraphStyle(
      `Heading${index + 1}`,
      `heading ${index + 1}`,
      `<w:keepNext/><w:spacing w:before="240" w:after="120"/><w:outlineLvl w:val="${index}"/>`,
      `<w:b/><w:bCs/><w:sz w:val="${size}"/><w:szCs w:val="${size}"/>`,
    ),
  );
  return `<w:styles ${WORD_NAMESPACE}>
    <w:docDefaults>
      <w:rPrDefault><w:rPr>
        <w:rFonts w:ascii="Calibri" w:eastAsia="Microsoft YaHei" w:hAnsi="Calibri" w:cs="Arial"/>
        <w:sz w:val="22"/><w:szCs w:val="22"/><w:lang w:val="en-US" w:eastAsia="zh-CN"/>
      </w:rPr></w:rPrDefault>
      <w:pPrDefault><w:pPr><w:spacing w:before="60" w:after="60" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault>
    </w:docDefaults>
    <w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>
    <w:style w:type="table" w:default="1" w:styleId="TableNormal"><w:name w:val="Normal Table"/>
      <w:tblPr><w:tblCellMar><w:left w:w="72" w:type="dxa"/><w:right w:w="72" w:type="dxa"/></w:tblCellMar></w:tblPr>
    </w:style>
    ${headings.join("")}
    ${paragraphStyle("ListParagraph", "List Paragraph", "<w:contextualSpacing/>")}
    ${paragraphStyle("Code", "Code", `${CODE_SHADING}<w:spacing w:before="120" w:after="120"/><w:contextualSpacing/>`, `${CODE_FONT}<w:noProof/><w:sz w:val="20"/>`)}
    ${characterStyle("Hyperlink", "Hyperlink", '<w:color w:val="245BDB"/><w:u w:val="single"/>')}
    ${characterStyle("InlineCode", "Inline Code", `${CODE_FONT}<w:noProof/>${CODE_SHADING}`)}
  </w:styles>`;
}

function relationTo(type: string, target: string): string {
  return `<Relationships xmlns="${OFFICE}/package/2006/relationships">
    <Relationship Id="rId1" Type="${OFFICE}/officeDocument/2006/relationships/${type}" Target="${target}"/>
  </Relationships>`;
}

/** The built-in ".dotx" file: the look of an exported note, with no header or footer. */
export function getDefaultDocXTemplate(): Uint8Array {
  const parts = {
    "[Content_Types].xml": `<Types xmlns="${OFFICE}/package/2006/content-types">
      <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
      <Override PartName="/word/document.xml" ContentType="${WORD_TYPE}.template.main+xml"/>
      <Override PartName="/word/styles.xml" ContentType="${WORD_TYPE}.styles+xml"/>
    </Types>`,
    "_rels/.rels": relationTo("officeDocument", "word/document.xml"),
    "word/_rels/document.xml.rels": relationTo("styles", "styles.xml"),
    "word/document.xml": `<w:document ${WORD_NAMESPACE}><w:body><w:p/><w:sectPr/></w:body></w:document>`,
    "word/styles.xml": writeStyles(),
  };
  const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(declaration + xml)])));
}
