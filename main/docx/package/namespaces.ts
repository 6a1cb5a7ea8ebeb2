/**
 * Holds the tables and tests by which a part is brought to the Transitional namespaces and the
 * usual prefixes. One test tells whether a text needs rewriting at all, and one function maps a
 * single Strict URI to its Transitional form. Both draw on the same prefix table, so a namespace
 * added there is at once expected under that prefix in each part that is checked.
 */
const transitionalRoot = "http://schemas.openxmlformats.org/";
const strictRoot = "http://purl.oclc.org/ooxml/";
const extensionRoot = "http://schemas.microsoft.com/office/";

/** The namespaces that the readers know, by the prefix under which they look for them. */
export const namespaces = {
  w: `${transitionalRoot}wordprocessingml/2006/main`,
  r: `${transitionalRoot}officeDocument/2006/relationships`,
  m: `${transitionalRoot}officeDocument/2006/math`,
  a: `${transitionalRoot}drawingml/2006/main`,
  wp: `${transitionalRoot}drawingml/2006/wordprocessingDrawing`,
  pic: `${transitionalRoot}drawingml/2006/picture`,
  c: `${transitionalRoot}drawingml/2006/chart`,
  dgm: `${transitionalRoot}drawingml/2006/diagram`,
  lc: `${transitionalRoot}drawingml/2006/lockedCanvas`,
  mc: `${transitionalRoot}markup-compatibility/2006`,
  wps: `${extensionRoot}word/2010/wordprocessingShape`,
  wpg: `${extensionRoot}word/2010/wordprocessingGroup`,
  wpc: `${extensionRoot}word/2010/wordprocessingCanvas`,
  w14: `${extensionRoot}word/2010/wordml`,
  w15: `${extensionRoot}word/2012/wordml`,
  v: "urn:schemas-microsoft-com:vml",
  o: "urn:schemas-microsoft-com:office:office",
  w10: "urn:schemas-microsoft-com:office:word",
};

/**
 * Stands outside the table above, so no prefix is demanded for it.
 */
export const bibliographyNamespace = `${transitionalRoot}officeDocument/2006/bibliography`;

/**
 * The table turned round, from URI to prefix; two prefixes with the same URI would lose one of
 * them here.
 */
export const CANONICAL_PREFIXES: ReadonlyMap<string, string> = new Map(
  Object.entries(namespaces).map(([prefix, uri]) => [uri, prefix]),
);

/**
 * Family and name join into both forms: wordprocessingml and main give wordprocessingml/main in
 * Strict and wordprocessingml/2006/main in Transitional.
 */
const strictNames = {
  wordprocessingml: "main",
  officeDocument:
    "relationships math extendedProperties customProperties docPropsVTypes bibliography characteristics customXml",
  schemaLibrary: "main",
  drawingml:
    "main wordprocessingDrawing spreadsheetDrawing picture chart chartDrawing diagram lockedCanvas compatibility",
};

/**
 * Two names are spelled differently in the two forms: extendedProperties becomes
 * extended-properties. Any other name passes unchanged.
 */
const transitionalName = (name: string) =>
  name.replace(/^(extended|custom)Properties$/, "$1-properties");

const STRICT_NAMESPACE_MAP = new Map<string, string>(
  Object.entries(strictNames).flatMap(([family, names]) =>
    names
      .split(" ")
      .map(
        name =>
          [
            `${strictRoot}${family}/${name}`,
            `${transitionalRoot}${family}/2006/${transitionalName(name)}`,
          ] as const,
      ),
  ),
);

/**
 * The slash at the end matters: it singles out relationship types, which need no list of their
 * own, while the bare namespace goes through the map.
 */
const strictRelationships = `${strictRoot}officeDocument/relationships/`;

/** The Transitional form of a Strict namespace or relationship type; any other text as it is. */
export function mapStrictNamespace(uri: string): string {
  if (uri.startsWith(strictRelationships))
    return `${namespaces.r}/${transitionalName(uri.slice(strictRelationships.length))}`;
  return STRICT_NAMESPACE_MAP.get(uri) ?? uri;
}

/** Every declaration of a namespace in a text; the default one has the empty prefix. */
export function* namespaceDeclarations(xml: string): Generator<{ prefix: string; uri: string }> {
  // One of the two value groups is filled, depending on the quotation marks.
  for (const [, prefix = "", quoted, single] of xml.matchAll(
    /xmlns(?::([A-Za-z_][\w.-]*))?\s*=\s*(?:"([^"]*)"|'([^']*)')/g,
  ))
    yield { prefix, uri: quoted ?? single ?? "" };
}

/** Whether a part is Strict, or calls a known namespace by an unusual prefix. */
export function needsNamespaceNormalisation(xml: string): boolean {
  // Looks at the whole text and not just at declarations, since a relationship's type holds a
  // Strict URI in an ordinary attribute.
  if (xml.includes(strictRoot)) return true;
  // An unknown namespace is compared with its own prefix and so passes. A known one declared as
  // the default has the empty prefix and counts as unusual.
  for (const { prefix, uri } of namespaceDeclarations(xml))
    if ((CANONICAL_PREFIXES.get(uri) ?? prefix) !== prefix) return true;
  return false;
}
