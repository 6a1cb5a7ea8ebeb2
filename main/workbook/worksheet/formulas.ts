import { ownAttribute, withAttributes } from "../../common/xml/patch.ts";
import { decodeXml, escapeXmlText } from "../../common/xml/tags.ts";

/** The elements whose text is a formula, in worksheets, charts, tables and the workbook. */
const formulaElement =
  /<((?:\w+:)?f|formula[12]?|definedName|calculatedColumnFormula|totalsRowFormula|c15:sqref)(\s(?:[^>"]|"[^"]*")*)?(?<!\/)>([^<]+)(?=<\/)/g;

/** A bound of a colour scale, data bar or icon set. Its `val` is a number or a formula. */
const boundTag = /<cfvo\s(?:[^>"]|"[^"]*")*>/g;

/** Where a control names the cell that it sets or the list that it offers, and a shape the cell that it shows. */
const linkElement = /<((?:\w+:)?Fmla(?:Link|Range|Group|Txbx|Pict))(\s[^>]*)?>([^<]+)(?=<\/)/g;
const linkTag = /<(?:formControlPr|controlPr|(?:\w+:)?sp)\s(?:[^>"]|"[^"]*")*>/g;
const linkAttributes = [
  "fmlaLink",
  "fmlaRange",
  "fmlaGroup",
  "fmlaTxbx",
  "linkedCell",
  "listFillRange",
  "textlink",
];

type FormulaChange = (formula: string) => string;

/** Any part with its formulas changed; those that come out the same keep their bytes. */
export function editFormulas(xml: string, change: FormulaChange): string {
  return editInAttributes(editInElements(xml, formulaElement, change), boundTag, ["val"], change);
}

/** The same for the links of controls and shapes to cells. */
export function editCellLinks(xml: string, change: FormulaChange): string {
  return editInAttributes(
    editInElements(xml, linkElement, change),
    linkTag,
    linkAttributes,
    change,
  );
}

function editInAttributes(
  xml: string,
  tags: RegExp,
  names: readonly string[],
  change: FormulaChange,
): string {
  const edit = (tag: string, name: string) => {
    const formula = ownAttribute(tag, name);
    const changed = formula && change(formula);
    return changed === formula ? tag : withAttributes(tag, { [name]: changed });
  };
  return xml.replace(tags, tag => names.reduce(edit, tag));
}

function editInElements(xml: string, elements: RegExp, change: FormulaChange): string {
  return xml.replace(elements, (whole, name, attributes = "", stored) => {
    const formula = decodeXml(stored);
    const changed = change(formula);
    return changed === formula ? whole : `<${name}${attributes}>${escapeXmlText(changed)}`;
  });
}

/** Whether any formula of a part passes a test. */
export function someFormula(xml: string, test: (formula: string) => boolean): boolean {
  return (
    xml.matchAll(formulaElement).some(match => test(decodeXml(match[3] as string))) ||
    xml.matchAll(boundTag).some(([tag]) => test(ownAttribute(tag, "val") ?? ""))
  );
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
  const forms = new RegExp(storedForms(sheetName).map(RegExp.escape).join("|"), "i");
  // Any character beyond ASCII may be stored as a number.
  return forms.test(xml) || (/[^\w ]/.test(sheetName) && xml.includes("&#"));
}
