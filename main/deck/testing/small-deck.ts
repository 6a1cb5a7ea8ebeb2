import { PptxArchive } from "../reader/package/archive.ts";

const schemas = "http://schemas.openxmlformats.org";
const namespaces = [
  `xmlns:a="${schemas}/drawingml/2006/main"`,
  `xmlns:p="${schemas}/presentationml/2006/main"`,
  `xmlns:r="${schemas}/officeDocument/2006/relationships"`,
].join(" ");

/** A relationship: its id, the end of its type, its target; "External" for one that leads out of the package. */
export type Rel = readonly [id: string, kind: string, target: string, mode?: "External"];

export function relsXml(rels: readonly Rel[]): string {
  const entries = rels.map(
    ([id, kind, target, mode]) =>
      `<Relationship Id="${id}" Type="${schemas}/officeDocument/2006/relationships/${kind}" Target="${target}"${
        mode ? ` TargetMode="${mode}"` : ""
      }/>`,
  );
  return `<Relationships xmlns="${schemas}/package/2006/relationships">${entries.join("")}</Relationships>`;
}

/** The text of a slide, layout or master around the elements of its shape tree. */
export function slideXml(
  elements: string,
  { root = "p:sld", attributes = "", before = "", after = "" } = {},
): string {
  return (
    `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<${root} ${namespaces}${attributes}>` +
    `<p:cSld>${before}<p:spTree><p:nvGrpSpPr/><p:grpSpPr/>${elements}</p:spTree></p:cSld>${after}</${root}>`
  );
}

/** A theme in the usual colours, with the members of its format scheme as given. */
export function themeXml({ fills = "", lines = "", effects = "", backgrounds = "" } = {}): string {
  const colors = {
    dk1: `<a:sysClr val="windowText" lastClr="000000"/>`,
    lt1: `<a:sysClr val="window" lastClr="FFFFFF"/>`,
    dk2: `<a:srgbClr val="44546A"/>`,
    lt2: `<a:srgbClr val="E7E6E6"/>`,
    accent1: `<a:srgbClr val="4472c4"/>`,
    accent2: `<a:srgbClr val="ED7D31"/>`,
    accent3: `<a:srgbClr val="A5A5A5"/>`,
    accent4: `<a:srgbClr val="FFC000"/>`,
    accent5: `<a:srgbClr val="5B9BD5"/>`,
    accent6: `<a:srgbClr val="70AD47"/>`,
    hlink: `<a:srgbClr val="0563C1"/>`,
    folHlink: `<a:srgbClr val="954F72"/>`,
  };
  const slots = Object.entries(colors).map(([slot, color]) => `<a:${slot}>${color}</a:${slot}>`);
  const font = (name: string) =>
    `<a:latin typeface="${name}"/><a:ea typeface=""/><a:cs typeface=""/>`;
  return (
    `<a:theme ${namespaces}><a:themeElements><a:clrScheme name="Office">${slots.join("")}</a:clrScheme>` +
    `<a:fontScheme name="Office"><a:majorFont>${font("Calibri Light")}</a:majorFont>` +
    `<a:minorFont>${font("Calibri")}</a:minorFont></a:fontScheme><a:fmtScheme name="Office">` +
    `<a:fillStyleLst>${fills}</a:fillStyleLst><a:lnStyleLst>${lines}</a:lnStyleLst>` +
    `<a:effectStyleLst>${effects}</a:effectStyleLst><a:bgFillStyleLst>${backgrounds}</a:bgFillStyleLst>` +
    `</a:fmtScheme></a:themeElements></a:theme>`
  );
}

/** What a small deck is made of; the parts of a slide named here are those of slide 1. */
export interface SmallDeck {
  readonly slides?: readonly string[];
  readonly rels?: readonly Rel[];
  readonly layout?: string;
  readonly master?: string;
  readonly theme?: string;
  /** What stands in the presentation part beside its slide list. */
  readonly presentation?: string;
  /** Further parts by path. */
  readonly parts?: Readonly<Record<string, string>>;
}

const colorMap =
  `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" ` +
  `accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>`;

/** The parts of a package with one layout, one master and one theme. */
export function smallPackage(deck: SmallDeck = {}): Map<string, Uint8Array> {
  const { slides = [slideXml("")], rels = [] } = deck;
  const slideIds = slides.map((_, i) => `<p:sldId id="${256 + i}" r:id="rId${i + 1}"/>`);
  const parts: Record<string, string> = {
    "ppt/presentation.xml": `<p:presentation ${namespaces}><p:sldIdLst>${slideIds.join("")}</p:sldIdLst>${
      deck.presentation ?? ""
    }</p:presentation>`,
    "ppt/_rels/presentation.xml.rels": relsXml(
      slides.map((_, i) => [`rId${i + 1}`, "slide", `slides/slide${i + 1}.xml`]),
    ),
    "ppt/slideLayouts/slideLayout1.xml": deck.layout ?? slideXml("", { root: "p:sldLayout" }),
    "ppt/slideLayouts/_rels/slideLayout1.xml.rels": relsXml([
      ["rId1", "slideMaster", "../slideMasters/slideMaster1.xml"],
      ["rId2", "image", "../media/layout.png"],
    ]),
    "ppt/slideMasters/slideMaster1.xml":
      deck.master ?? slideXml("", { root: "p:sldMaster", after: colorMap }),
    "ppt/slideMasters/_rels/slideMaster1.xml.rels": relsXml([
      ["rId1", "theme", "../theme/theme1.xml"],
    ]),
    "ppt/theme/theme1.xml": deck.theme ?? themeXml(),
  };
  slides.forEach((xml, i) => {
    parts[`ppt/slides/slide${i + 1}.xml`] = xml;
    parts[`ppt/slides/_rels/slide${i + 1}.xml.rels`] = relsXml([
      ["layout", "slideLayout", "../slideLayouts/slideLayout1.xml"],
      ...(i === 0 ? rels : []),
    ]);
  });
  const encoder = new TextEncoder();
  return new Map(
    Object.entries({ ...parts, ...deck.parts }).map(([path, text]) => [path, encoder.encode(text)]),
  );
}

/** `smallPackage`, opened. */
export function smallArchive(deck?: SmallDeck): PptxArchive {
  return new PptxArchive(smallPackage(deck));
}
