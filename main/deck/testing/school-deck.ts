/*
 * Builds the XML parts of a presentation in memory, with a furnished master, a fixed table of
 * layouts and the slides it is given, and can open them as a deck. Small string helpers write
 * shapes and text levels, the master and layouts are joined from these, and `smallPackage`
 * receives the result, its default parts replaced through `parts`. The presentation part is
 * patched afterwards, and the content types come last because they are derived from the paths then
 * in the map. Relationship ids follow list positions, so ids, targets and file names must be
 * numbered alike.
 */
import { type OpenedDeck, PptxArchive, reparseDeck } from "../reader/index.ts";
import {
  slideXml as bareSlideXml,
  type Rel,
  relsXml,
  smallPackage,
  themeXml,
} from "./small-deck.ts";

/** A whole package on a master like those that slide programs write: placeholders, text styles, ornaments. */

const groupHeader = `<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>`;
/**
 * Only the first match is replaced, which is the header of the shape tree itself. That header
 * takes id 1, so the shapes inside must start at 2.
 */
const slideXml: typeof bareSlideXml = (...given) =>
  bareSlideXml(...given).replace("<p:nvGrpSpPr/>", groupHeader);

/**
 * A theme's format scheme needs at least three entries in each list, hence the repeats. `phClr`
 * stands for the colour that the referring shape supplies.
 */
const fills = `<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>`.repeat(3);
const effects = "<a:effectStyle><a:effectLst/></a:effectStyle>".repeat(3);

/**
 * In EMU, 914400 to the inch.
 */
type Place = readonly [x: number, y: number, cx: number, cy: number];

const xfrm = ([x, y, cx, cy]: Place) =>
  `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm>`;

/** A placeholder by the attributes of its p:ph; without a place it inherits one. */
export function placeholderXml(
  id: number,
  ph: string,
  { text = "", place = undefined as Place | undefined, style = "" } = {},
): string {
  // The empty `p:spPr` is what lets the position come from the layout or master. `text` and
  // `style` go in as they are, so the caller must escape `&` and `<`.
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Placeholder ${id}"/><p:cNvSpPr/><p:nvPr><p:ph ${ph}/></p:nvPr></p:nvSpPr>` +
    `<p:spPr>${place ? xfrm(place) : ""}</p:spPr><p:txBody><a:bodyPr/><a:lstStyle>${style}</a:lstStyle>` +
    `<a:p><a:r><a:rPr lang="vi-VN"/><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`
  );
}

/** A filled rectangle without text. */
export function rectangleXml(id: number, place: Place, color = "336699"): string {
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Rectangle ${id}"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>${xfrm(place)}` +
    `<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:solidFill><a:srgbClr val="${color}"/></a:solidFill></p:spPr></p:sp>`
  );
}

/**
 * `size` is in hundredths of a point: 4400 is 44 pt.
 */
const level = (n: number, size: number, attributes = "") =>
  `<a:lvl${n}pPr ${attributes}><a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:defRPr sz="${size}" kern="1200">` +
  `<a:solidFill><a:schemeClr val="tx1"/></a:solidFill><a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/>` +
  `<a:cs typeface="+mn-cs"/></a:defRPr></a:lvl${n}pPr>`;
/**
 * Each level is 4 pt smaller than the one before, down to 18 pt: from 2800 come 2800, 2400, 2000,
 * and then 1800 for the other six.
 */
const levels = (first: number) =>
  Array.from({ length: 9 }, (_, i) => level(i + 1, Math.max(first - 400 * i, 1800))).join("");
const footer = (id: number, ph: string, x: number) =>
  placeholderXml(id, ph, {
    place: [x, 6356350, 2743200, 365125],
    style: level(1, 1200, `algn="ctr"`),
  });

/**
 * Placeholders take the ids 2 to 6 and ornaments those from 7 on, so no id occurs twice. The
 * ornaments are narrow bars side by side along the top edge: the third starts at x = 19050.
 */
function masterXml(ornaments: number, layouts: number): string {
  const shapes = [
    placeholderXml(2, `type="title"`, { place: [838200, 365125, 10515600, 1325563] }),
    placeholderXml(3, `type="body" idx="1"`, { place: [838200, 1825625, 10515600, 4351338] }),
    footer(4, `type="dt" idx="2"`, 838200),
    footer(5, `type="ftr" idx="3"`, 4724400),
    footer(6, `type="sldNum" idx="4"`, 8610600),
    ...Array.from({ length: ornaments }, (_, i) => rectangleXml(7 + i, [i * 9525, 0, 9525, 91440])),
  ];
  const same = "accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split(" ");
  // Layout ids continue after the master's own 2147483648, since both kinds must be unique
  // together. `rId1` of the master is its theme, so layout 1 is `rId2`; the master's relationships
  // in `schoolPackage` count the same way.
  const ids = Array.from(
    { length: layouts },
    (_, i) => `<p:sldLayoutId id="${2147483649 + i}" r:id="rId${i + 2}"/>`,
  );
  // The schema fixes the order after `p:cSld`: colour map, layout list, text styles.
  return slideXml(shapes.join(""), {
    root: "p:sldMaster",
    before: `<p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>`,
    after:
      `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" ${same.map(name => `${name}="${name}"`).join(" ")}/>` +
      `<p:sldLayoutIdLst>${ids.join("")}</p:sldLayoutIdLst><p:txStyles><p:titleStyle>${level(1, 4400)}</p:titleStyle>` +
      `<p:bodyStyle>${levels(2800)}</p:bodyStyle><p:otherStyle>${levels(1800)}</p:otherStyle></p:txStyles>`,
  });
}

const title = placeholderXml(2, `type="title"`);
/**
 * The position here gives the layout its number, file name and relationship id, so a new one
 * belongs at the end. Shapes without a place take that of the master.
 */
const layouts: readonly (readonly [name: string, shapes: string])[] = [
  ["Title and Content", title + placeholderXml(3, `idx="1"`)],
  [
    "Two Content",
    title +
      placeholderXml(3, `idx="1"`, { place: [838200, 1825625, 5181600, 4351338] }) +
      placeholderXml(4, `idx="2"`, { place: [6172200, 1825625, 5181600, 4351338] }),
  ],
  ["Title Only", title],
];

export interface SchoolSlide {
  readonly elements?: string;
  /** What follows p:cSld. */
  readonly after?: string;
  /** The layout's number: 1 is "Title and Content", 2 "Two Content", 3 "Title Only". */
  readonly layout?: number;
  /**
   * `rId1` is already the layout's, so ids given here must differ from it.
   */
  readonly rels?: readonly Rel[];
}

/** The parts of a package with these slides; `ornaments` is the number of shapes that the master draws. */
export function schoolPackage(
  slides: readonly SchoolSlide[],
  { ornaments = 12, parts: further = {} as Readonly<Record<string, string>> } = {},
): Map<string, Uint8Array> {
  // These entries win over those of `smallPackage`. `further` can replace the ones above it, but
  // the layouts and slide relationships assigned below replace `further` in turn.
  const parts: Record<string, string> = {
    "_rels/.rels": relsXml([["rId1", "officeDocument", "ppt/presentation.xml"]]),
    "ppt/_rels/presentation.xml.rels": relsXml([
      ...slides.map((_, i): Rel => [`rId${i + 1}`, "slide", `slides/slide${i + 1}.xml`]),
      ["master", "slideMaster", "slideMasters/slideMaster1.xml"],
    ]),
    "ppt/slideMasters/_rels/slideMaster1.xml.rels": relsXml([
      ["rId1", "theme", "../theme/theme1.xml"],
      ...layouts.map((_, i): Rel => [`rId${i + 2}`, "slideLayout", layoutTarget(i + 1)]),
    ]),
    ...further,
  };
  layouts.forEach(([name, shapes], i) => {
    const xml = slideXml(shapes, { root: "p:sldLayout" });
    // `$&` puts the matched text back, so the tag becomes `<p:cSld name="Title Only">`.
    parts[`ppt/slideLayouts/slideLayout${i + 1}.xml`] = xml.replace("<p:cSld", `$& name="${name}"`);
    // For layout 1 this also drops the picture relationship that `smallPackage` would write.
    parts[`ppt/slideLayouts/_rels/slideLayout${i + 1}.xml.rels`] = relsXml([
      ["rId1", "slideMaster", "../slideMasters/slideMaster1.xml"],
    ]);
  });
  // `smallPackage` ties every slide to layout 1; these relationships replace its own so that a
  // slide can choose.
  slides.forEach(({ layout = 1, rels = [] }, i) => {
    parts[`ppt/slides/_rels/slide${i + 1}.xml.rels`] = relsXml([
      ["rId1", "slideLayout", layoutTarget(layout)],
      ...rels,
    ]);
  });
  const all = smallPackage({
    slides: slides.map(({ elements = "", after }) => slideXml(elements, { after })),
    master: masterXml(ornaments, layouts.length),
    theme: themeXml({ fills, lines: "<a:ln/>".repeat(3), effects, backgrounds: fills }),
    presentation: `<p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/>`,
    parts,
  });
  // The master list has to stand before the slide list, while `smallPackage` puts its
  // `presentation` text after it. So it is inserted here, with the id `master` from the
  // relationships above.
  const masters = `<p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="master"/></p:sldMasterIdLst>`;
  const presentation = new TextDecoder().decode(all.get("ppt/presentation.xml"));
  all.set(
    "ppt/presentation.xml",
    Buffer.from(presentation.replace("<p:sldIdLst>", `${masters}$&`)),
  );
  // The keys are collected before the new entry is set, so the content types do not list
  // themselves on that account.
  return all.set("[Content_Types].xml", Buffer.from(contentTypesXml([...all.keys()])));
}

/**
 * Slides and masters both lie one folder below `ppt`, so one relative target serves both.
 */
function layoutTarget(number: number): string {
  return `../slideLayouts/slideLayout${number}.xml`;
}

function contentTypesXml(paths: readonly string[]): string {
  const office = "application/vnd.openxmlformats-officedocument";
  const override = (path: string, type: string) =>
    `<Override PartName="/${path}" ContentType="${office}.${type}+xml"/>`;
  // The pattern is anchored at the end, so `slide1.xml.rels` yields nothing, while
  // `slideLayout2.xml` gives `slideLayout`. Paths without a match fall back on the defaults by
  // extension, except the two parts written out below.
  const overrides = paths.flatMap(path => {
    const kind = /(slide|slideLayout|slideMaster)\d+\.xml$/.exec(path)?.[1];
    return kind ? override(path, `presentationml.${kind}`) : [];
  });
  return (
    `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ` +
    `ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ` +
    `ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/>` +
    override("ppt/presentation.xml", "presentationml.presentation.main") +
    `${override("ppt/theme/theme1.xml", "theme")}${overrides.join("")}</Types>`
  );
}

/** `schoolPackage`, opened. */
export function schoolDeck(...given: Parameters<typeof schoolPackage>): OpenedDeck {
  // The deck handed over has a size but no slides, so any slides in the result come from the
  // archive.
  const archive = new PptxArchive(schoolPackage(...given));
  return reparseDeck({ archive, deck: { slides: [], size: archive.readPresentation().size } });
}
