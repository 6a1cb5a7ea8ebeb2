import { decodeXml, escapeXmlText } from "../../common/xml/tags.ts";

/** The elements whose text is a formula, in worksheets, charts, tables and the workbook. */
const formulaElement =
  /<((?:\w+:)?f|formula[12]?|definedName|calculatedColumnFormula|totalsRowFormula|c15:sqref)(\s(?:[^>"]|"[^"]*")*)?(?<!\/)>([^<]+)(?=<\/)/g;

/** Any part with its formulas changed; those that come out the same keep their bytes. */
export function editFormulas(xml: string, change: (formula: string) => string): string {
  return xml.replace(formulaElement, (whole, name, attributes = "", stored) => {
    const formula = decodeXml(stored);
    const changed = change(formula);
    return changed === formula ? whole : `<${name}${attributes}>${escapeXmlText(changed)}`;
  });
}

export function someFormula(xml: string, test: (formula: string) => boolean): boolean {
  return xml.matchAll(formulaElement).some(match => test(decodeXml(match[3] as string)));
}

/** The forms in which the text of a part may hold a sheet's name. */
export function storedForms(sheetName: string): string[] {
  const escaped = escapeXmlText(sheetName);
  const texts = [
    sheetName,
    escaped,
    escaped.replaceAll("&gt;", ">"),
    escaped.replaceAll('"', "&quot;"),
  ];
  const apostrophes = ["'", "''", "&apos;&apos;", "&#39;&#39;"];
  return [...new Set(texts.flatMap(text => apostrophes.map(form => text.replaceAll("'", form))))];
}

/** False when a part surely holds no reference to a sheet, which is known far sooner than its formulas are read. */
export function mayName(xml: string, sheetName: string): boolean {
  // Any character beyond ASCII may be stored as a number.
  return (
    storedForms(sheetName).some(form => xml.includes(form)) ||
    (/[^\w ]/.test(sheetName) && xml.includes("&#"))
  );
}
