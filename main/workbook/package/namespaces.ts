import { nameOf, ownAttribute, withAttributes } from "../../common/xml/patch.ts";

const standard = "http://schemas.openxmlformats.org";
const strictStandard = "http://purl.oclc.org/ooxml";

export const namespaces = {
  main: `${standard}/spreadsheetml/2006/main`,
  r: `${standard}/officeDocument/2006/relationships`,
  a: `${standard}/drawingml/2006/main`,
  c: `${standard}/drawingml/2006/chart`,
  xdr: `${standard}/drawingml/2006/spreadsheetDrawing`,
  relationships: `${standard}/package/2006/relationships`,
  x14: "http://schemas.microsoft.com/office/spreadsheetml/2009/9/main",
  xm: "http://schemas.microsoft.com/office/excel/2006/main",
} as const;

export const xmlDeclaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';

/** The text of a new part with that root element. */
export const partXml = (root: string) => `${xmlDeclaration}\n${root}`;

/** A part whose root declares the prefix of `r:id`. */
export function ensureRelationshipsNamespace(xml: string): string {
  return ownAttribute(xml, "xmlns:r") ? xml : withAttributes(xml, { "xmlns:r": namespaces.r });
}

const usuallyDefault =
  /\/spreadsheetml\/(?:2006\/)?main$|\/package\/2006\/(?:relationships|content-types)$/;

/** Some programs write `x:worksheet`. Such a part is given the default namespace, so that one set of names fits all. */
export function withoutRootPrefix(xml: string): string {
  const prefix = /^(\w+):/.exec(nameOf(xml))?.[1];
  const namespace = prefix && ownAttribute(xml, `xmlns:${prefix}`);
  if (!namespace || !usuallyDefault.test(namespace)) return xml;
  if ((ownAttribute(xml, "xmlns") ?? namespace) !== namespace) return xml;
  const plain = xml.replace(new RegExp(`(</?)${prefix}:`, "g"), "$1");
  return withAttributes(plain, { xmlns: namespace });
}

/** The same for charts, whose names usually have a prefix: some programs write `chartSpace`. */
export function withChartPrefixes(xml: string): string {
  const isPlain = nameOf(xml) === "chartSpace" && ownAttribute(xml, "xmlns") === namespaces.c;
  // Inside an extension, names without a prefix may be others.
  if (!isPlain || xml.split(' xmlns="').length > 2) return xml;
  const prefixed = xml.replace(/(<\/?)(?=[a-z]\w*[\s/>])/gi, "$1c:");
  return withAttributes(prefixed, { "xmlns:c": namespaces.c, "xmlns:a": namespaces.a });
}

/** Whether a workbook is of the strict form of the standard, which names its namespaces otherwise. */
export function isStrict(workbookXml: string): boolean {
  return ownAttribute(workbookXml, "xmlns")?.startsWith(strictStandard) ?? false;
}

/** Note boxes and controls are no part of the strict form, and keep their usual names in it. */
const usualNamespace =
  /( (?:xmlns(?::\w+)?|Type|uri)=")http:\/\/schemas\.openxmlformats\.org\/(spreadsheetml|drawingml|officeDocument)\/2006\/(?!relationships\/(?:vmlDrawing|ctrlProp))/g;

/** A part for a strict workbook, in which the two forms must not be mixed. */
export function inStrictNamespaces(xml: string): string {
  return xml.replace(usualNamespace, `$1${strictStandard}/$2/`);
}
