// The table styles that office programs know without the file, for most files that other programs write only name one.

/** Of the second of the middle-weight styles, by the colour that each is made of. */
const STYLES = {
  "073A0DAA-6AF3-43AB-8588-CEC1D06C72B9": "dk1",
  "5C22544A-7EE6-4342-B048-85BDC9FD1C3A": "accent1",
  "21E4AEA4-8DFA-4A89-87EB-49C32662AFE0": "accent2",
  "F5AB1C69-6EDB-4FF4-983F-18BD219EF322": "accent3",
  "00A15C55-8517-42AA-B614-E9B94910E393": "accent4",
  "7DF18680-E054-41AD-8BC1-D1AEF772440D": "accent5",
  "93296810-A885-4BE3-A3E7-6D5BEEA58F35": "accent6",
};

function writeStyle(id: string, color: string): string {
  const fill = (tint: string) =>
    `<a:tcStyle><a:fill><a:solidFill><a:schemeClr val="${color}">${tint}</a:schemeClr></a:solidFill></a:fill></a:tcStyle>`;
  const sides = ["left", "right", "top", "bottom", "insideH", "insideV"].map(
    (side) => `<a:${side}><a:ln w="12700"><a:solidFill><a:schemeClr val="lt1"/></a:solidFill></a:ln></a:${side}>`,
  );
  const strong = ["firstRow", "lastRow", "firstCol", "lastCol"].map(
    (part) => `<a:${part}><a:tcTxStyle b="on"><a:schemeClr val="lt1"/></a:tcTxStyle>${fill("")}</a:${part}>`,
  );
  const bands = ["band1H", "band1V"].map((part) => `<a:${part}>${fill(`<a:tint val="40000"/>`)}</a:${part}>`);
  return `<a:tblStyle styleId="{${id}}"><a:wholeTbl><a:tcTxStyle><a:schemeClr val="dk1"/></a:tcTxStyle><a:tcBdr>${sides.join("")}</a:tcBdr>${fill(`<a:tint val="20000"/>`)}</a:wholeTbl>${bands.join("")}${strong.join("")}</a:tblStyle>`;
}

export const USUAL_TABLE_STYLES = `<a:tblStyleLst xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">${Object.entries(
  STYLES,
)
  .map(([id, color]) => writeStyle(id, color))
  .join("")}</a:tblStyleLst>`;
