/** Changes of the properties of runs, paragraphs and sections that keep all they are not about. */
import {
  type Attributes,
  childXmls,
  editOrAddChild,
  nameOf,
  putChild,
  removeChildren,
  withAttributes,
} from "../../../../main/common/xml/patch.ts";

const ordered = (names: string) =>
  names.split(" ").map(name => (name.includes(":") ? name : `w:${name}`));

/** The order in which the format wants the children of each. */
const orders = {
  "w:rPr": ordered(
    "ins del moveFrom moveTo rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid vanish webHidden color spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath w14:glow w14:shadow w14:reflection w14:textOutline w14:textFill w14:scene3d w14:props3d w14:ligatures w14:numForm w14:numSpacing w14:stylisticSets w14:cntxtAlts rPrChange",
  ),
  "w:pPr": ordered(
    "pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange",
  ),
  "w:sectPr": ordered(
    "headerReference footerReference footnotePr endnotePr type pgSz pgMar paperSrc pgBorders lnNumType pgNumType cols formProt vAlign noEndnote titlePg textDirection bidi rtlGutter docGrid printerSettings sectPrChange",
  ),
};

/** By the name of a property: attributes to set in it, its whole new XML, or null to remove it. */
export type Changes = Readonly<Record<string, Attributes | string | null | undefined>>;

/** The XML of some properties after changes; the empty text stands for none. */
export function changed(name: keyof typeof orders, xml: string, changes: Changes): string {
  let result = xml || `<${name}/>`;
  for (const [child, change] of Object.entries(changes)) {
    if (change === null || change === "") result = removeChildren(result, child);
    else if (typeof change === "string") result = putChild(result, change, orders[name]);
    else if (change)
      result = editOrAddChild(result, child, orders[name], old =>
        withAttributes(old, change, "last"),
      );
  }
  return result === `<${name}/>` || result === `<${name}></${name}>` ? "" : result;
}

export const propertiesIn = (xml: string): Readonly<Record<string, string>> =>
  Object.fromEntries(childXmls(xml).map(child => [nameOf(child), child]));

/** The properties that two have changed without each other, each as whoever changed it has made it: where both did, `own`. */
export function joined(name: keyof typeof orders, before = "", shared = "", own = ""): string {
  if (shared === before) return own;
  const [was, theirs, hers] = [propertiesIn(before), propertiesIn(shared), propertiesIn(own)];
  const changes: Record<string, string | null> = {};
  for (const child of Object.keys({ ...was, ...hers }))
    if (child === "w:rPr") changes[child] = joined(child, was[child], theirs[child], hers[child]);
    else if (was[child] !== hers[child]) changes[child] = hers[child] ?? null;
  return changed(name, shared, changes);
}

/** A paragraph's properties, each once and in their order: a copy must not repeat what its file has wrong. */
export function tidied(pPr: string): string {
  const known = childXmls(pPr).filter(child => orders["w:pPr"].includes(nameOf(child)));
  return changed("w:pPr", "", Object.fromEntries(known.map(child => [nameOf(child), child])));
}
