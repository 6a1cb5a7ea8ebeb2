/*
 * Puts together a presentation of one empty slide from plain XML text. The XML of the slide,
 * layout, master and presentation is built once, when the module loads, and that of the theme at
 * each call. `createBlankPptx` writes these parts into an empty archive, ties them together with
 * relationships, declares their content types and zips the result. The ids in the XML, such as
 * rId1, are fixed text, so they fit only while the relationships are added in the same order.
 */
import { writeZip } from "../../../common/archive/zip.ts";
import { xmlElement as el } from "../../../common/xml/patch.ts";
import { PptxArchive } from "../../reader/index.ts";
import { MARGIN_PER_LEVEL } from "../../render/scene/index.ts";
import { NAMESPACES, SLIDE_NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import {
  CONTENT_TYPES_PATH,
  ensureDefaultContentType,
  ensureOverrideContentType,
  presentationContentType,
} from "../package/content-types.ts";
import { PRESENTATION_PATH, writePart } from "../package/parts.ts";
import { ensurePartRelationship } from "../package/relationships.ts";

/** A shape tree without shapes. */
export const EMPTY_SPTREE_XML =
  `<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>` +
  `<a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>` +
  `</p:spTree>`;

const emptyContent = (name?: string) => el("p:cSld", { name }, EMPTY_SPTREE_XML);
/** Says that a part keeps the colour map of its master. */
export const MASTER_COLORS_XML = "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>";
/**
 * Has no XML declaration, because `add` puts one in front of each part; `BLANK_SLIDE_XML` brings
 * its own and would end up with two.
 */
const slide = el("p:sld", SLIDE_NAMESPACES, emptyContent() + MASTER_COLORS_XML);

/** The part of a slide with nothing on it. */
export const BLANK_SLIDE_XML = XML_DECLARATION + slide;

/** A text's levels from one on, each further in than the one before: not all programs do so by themselves. */
export const levelStyles = (first: number, content = ""): string =>
  [1, 2, 3, 4, 5, 6, 7, 8, 9]
    .slice(first - 1)
    .map(level =>
      el(`a:lvl${level}pPr`, { marL: (level - 1) * MARGIN_PER_LEVEL || undefined }, content),
    )
    .join("");
/**
 * Level one is left out, as its margin would be 0. Level two gets one step of `MARGIN_PER_LEVEL`,
 * level three gets two, and so on to eight steps at level nine.
 */
const indented = levelStyles(2);

/**
 * rId1 must lead to the master and rId2 to the slide, the order in which `createBlankPptx` names
 * them. Sizes are in EMUs, 914400 to an inch: 12192000 by 6858000 is 13.33 by 7.5 inches, or 16:9.
 */
const presentation = el(
  "p:presentation",
  SLIDE_NAMESPACES,
  `<p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>` +
    `<p:sldIdLst><p:sldId id="256" r:id="rId2"/></p:sldIdLst>` +
    `<p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/>` +
    el("p:defaultTextStyle", {}, indented),
);

const layout = el(
  "p:sldLayout",
  { ...SLIDE_NAMESPACES, type: "blank" },
  emptyContent("Blank") + MASTER_COLORS_XML,
);

/** The colour map of a master with dark text on a light ground. */
export const PLAIN_COLOR_MAP_XML =
  `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" ` +
  `accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>`;

/**
 * Ids of masters and layouts share one range and may not repeat within a presentation, so the
 * layout takes the number after the master's 2147483648. The children stand in the order that the
 * schema asks for.
 */
const master = el(
  "p:sldMaster",
  SLIDE_NAMESPACES,
  `${emptyContent()}${PLAIN_COLOR_MAP_XML}` +
    `<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst>` +
    `<p:txStyles><p:titleStyle/>${el("p:bodyStyle", {}, indented)}<p:otherStyle/></p:txStyles>`,
);

/**
 * The keys become element names, and `themeXml` writes them in this order, which the schema fixes;
 * dk1 and lt1 go before them.
 */
const themeColors = {
  dk2: "44546A",
  lt2: "E7E6E6",
  accent1: "C43E1C",
  accent2: "ED7D31",
  accent3: "A5A5A5",
  accent4: "FFC000",
  accent5: "4472C4",
  accent6: "70AD47",
  hlink: "0563C1",
  folHlink: "954F72",
};

function themeXml(): string {
  const office = { name: "Office" };
  const colors =
    `<a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1>` +
    `<a:lt1><a:sysClr val="window" lastClr="FFFFFF"/></a:lt1>` +
    Object.entries(themeColors)
      .map(([slot, val]) => el(`a:${slot}`, {}, el("a:srgbClr", { val })))
      .join("");
  const font = (name: string, latin: string) =>
    el(
      name,
      {},
      `<a:latin typeface="${latin}"/><a:ea typeface="Microsoft YaHei"/><a:cs typeface=""/>`,
    );
  const fill = `<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>`;
  // The schema wants at least three entries in each of these lists, so plain ones are repeated.
  // Line widths are in EMUs, 12700 to a point: 0.5, 1 and 1.5 points.
  const formats =
    el("a:fillStyleLst", {}, fill.repeat(3)) +
    el("a:lnStyleLst", {}, [6350, 12700, 19050].map(w => el("a:ln", { w }, fill)).join("")) +
    el("a:effectStyleLst", {}, "<a:effectStyle><a:effectLst/></a:effectStyle>".repeat(3)) +
    el("a:bgFillStyleLst", {}, fill.repeat(3));
  const schemes =
    el("a:clrScheme", office, colors) +
    el(
      "a:fontScheme",
      office,
      font("a:majorFont", "Calibri Light") + font("a:minorFont", "Calibri"),
    ) +
    el("a:fmtScheme", office, formats);
  return el("a:theme", { "xmlns:a": NAMESPACES.a, ...office }, el("a:themeElements", {}, schemes));
}

/** The parts of the blank deck, by the kind of relationship that leads to them. */
const paths = {
  officeDocument: PRESENTATION_PATH,
  slideMaster: "ppt/slideMasters/slideMaster1.xml",
  slideLayout: "ppt/slideLayouts/slideLayout1.xml",
  slide: "ppt/slides/slide1.xml",
  theme: "ppt/theme/theme1.xml",
};

/** The bytes of a deck of one empty slide, sixteen by nine. */
export function createBlankPptx(): Promise<Uint8Array> {
  const archive = new PptxArchive(new Map());
  const relate = (source: string, ...kinds: (keyof typeof paths)[]) => {
    for (const kind of kinds) ensurePartRelationship(archive, source, kind, paths[kind]);
  };
  const add = (path: string, xml: string, ...kinds: (keyof typeof paths)[]) => {
    writePart(archive, path, XML_DECLARATION + xml);
    relate(path, ...kinds);
  };
  add(CONTENT_TYPES_PATH, el("Types", { xmlns: NAMESPACES.contentTypes }));
  relate("", "officeDocument");
  add(paths.officeDocument, presentation, "slideMaster", "slide");
  add(paths.slide, slide, "slideLayout");
  add(paths.slideLayout, layout, "slideMaster");
  add(paths.slideMaster, master, "slideLayout", "theme");
  add(paths.theme, themeXml());

  ensureDefaultContentType(archive, "xml", "application/xml");
  ensureOverrideContentType(
    archive,
    PRESENTATION_PATH,
    presentationContentType("presentation.main"),
  );
  // These kinds serve both as keys of `paths` and as names in the content type; the theme's type
  // has another form.
  for (const kind of ["slideMaster", "slideLayout", "slide"] as const)
    ensureOverrideContentType(archive, paths[kind], presentationContentType(kind));
  ensureOverrideContentType(
    archive,
    paths.theme,
    "application/vnd.openxmlformats-officedocument.theme+xml",
  );
  return writeZip(archive.entries);
}
