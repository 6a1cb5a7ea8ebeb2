/** What a deck's masters do with the colours of its scheme: which are the ground, and which the words on it. */
import {
  childXml,
  editChildren,
  editElement,
  elementXml,
  putChild,
  replaceContent,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { hasBackground } from "../../reader/slide/background.ts";
import { type ColorMap, resolveColorMap } from "../../reader/theme/color-map.ts";
import { hexToRgb, rgbToHsl } from "../../reader/theme/color-math.ts";
import { parseTheme } from "../../reader/theme/theme.ts";
import { levelStyles } from "../file/blank-deck.ts";
import { editPart, PRESENTATION_ORDER, PRESENTATION_PATH } from "../package/parts.ts";
import type { ThemeEdit } from "./theme-edit.ts";

type Colors = ThemeEdit["colors"];

const schemeFill = (color: string) =>
  xmlElement("a:solidFill", {}, xmlElement("a:schemeClr", { val: color }));
const ground = xmlElement(
  "p:bg",
  {},
  xmlElement("p:bgPr", {}, `${schemeFill("bg1")}<a:effectLst/>`),
);
const withGround = (content: string) => putChild(content, ground, ["p:bg", "p:spTree"]);
const wordLevels = levelStyles(1, xmlElement("a:defRPr", {}, schemeFill("tx1")));
/** Whether a list of levels says how the words of the first look. */
const namesWords = (style: string | undefined) =>
  childXml(style, ["a:defPPr", "a:lvl1pPr"]) !== undefined;

const roles = {
  light: { bg1: "lt1", tx1: "dk1", bg2: "lt2", tx2: "dk2" },
  dark: { bg1: "dk1", tx1: "lt1", bg2: "dk2", tx2: "lt2" },
};

const lightness = (color: string) => rgbToHsl(hexToRgb(color))[2];

/** Whether a scheme is one of light words, `dk1`, on a dark ground, `lt1`. */
export function isDarkScheme({ dk1, lt1 }: Colors): boolean {
  return dk1 !== undefined && lt1 !== undefined && lightness(dk1) > lightness(lt1);
}

/** The same colours with the dark ones in the dark slots: the styles of tables and charts rely on that. */
export function inOwnSlots(colors: Colors): Colors {
  if (!isDarkScheme(colors)) return colors;
  const { dk1, lt1, dk2, lt2 } = colors;
  return { ...colors, dk1: lt1, lt1: dk1, dk2: lt2, lt2: dk2 };
}

const partsOf = ({ entries }: PptxArchive, kind: "slideMaster" | "slideLayout") =>
  [...entries.keys()].filter(path => new RegExp(`^ppt/${kind}s/${kind}\\d+\\.xml$`).test(path));

const removeElement = (xml: string, name: string) => editElement(xml, name, () => "");

/**
 * The scheme of each slide by the parts that its colours play there, as an edit names them: `dk1` the words, `lt1` the
 * ground. By default these are the colours of its own theme.
 */
export function schemesShown({ archive, deck }: OpenedDeck, given?: Colors): Colors[] {
  const themes = new Map<string, Colors>();
  const read = (path = "") => parseTheme(archive.readText(path) ?? "").colors;
  return deck.slides.map(({ path }) => {
    const { themePath = "" } = archive.resolveSlideChain(path);
    const colors = given ?? themes.getOrInsertComputed(themePath, read);
    const { tx1 = "dk1", bg1 = "lt1", tx2 = "dk2", bg2 = "lt2" } = colorMapOf(archive, path) ?? {};
    return { ...colors, dk1: colors[tx1], lt1: colors[bg1], dk2: colors[tx2], lt2: colors[bg2] };
  });
}

/** The master of a slide or a layout. */
export const masterOf = (archive: PptxArchive, path: string) =>
  archive.firstTarget(archive.firstTarget(path, "slideLayout") ?? path, "slideMaster");

/** The colour map in force on a slide or a layout. */
function colorMapOf(archive: PptxArchive, path: string): ColorMap | undefined {
  const layoutPath = archive.firstTarget(path, "slideLayout");
  const [master, layout, own] = [masterOf(archive, path), layoutPath, path].map(part =>
    part === undefined ? null : archive.readText(part),
  );
  return resolveColorMap(master, layout, own);
}

/** Whether a page has a colour map of its own that gives words and ground the same slots as its master's. */
function repeatsMaster(archive: PptxArchive, path: string): boolean {
  const master = archive.readText(masterOf(archive, path) ?? "");
  const own = resolveColorMap(null, null, archive.readText(path));
  return own !== undefined && own.bg1 === resolveColorMap(master, null, null)?.bg1;
}

/**
 * Has the masters take ground and words from the slots of a new scheme where they belong. Where a master names no colour
 * for its words, each program takes its own, which is black. Slides, layouts and masters in `keeps` stay light or dark
 * as they are.
 */
export function nameWords(
  { archive, deck }: OpenedDeck,
  colors: Colors,
  keeps: ReadonlySet<string>,
): void {
  if (colors.dk1 === undefined || colors.lt1 === undefined) return;
  const map = roles[isDarkScheme(colors) ? "dark" : "light"];
  const usual = elementXml(archive.readText(PRESENTATION_PATH) ?? "", "p:defaultTextStyle");
  const hasUsualWords = namesWords(usual);
  if (!hasUsualWords)
    editPart(archive, PRESENTATION_PATH, xml =>
      editElement(xml, "p:presentation", whole =>
        putChild(whole, xmlElement("p:defaultTextStyle", {}, wordLevels), PRESENTATION_ORDER),
      ),
    );
  const withWords = (styles: string) =>
    editChildren(styles, ["p:titleStyle", "p:bodyStyle", "p:otherStyle"], style =>
      namesWords(style) ? style : replaceContent(style, wordLevels),
    );
  // Slides first: other programs do not ask a slide's layout for its colours.
  const pages = [...deck.slides.map(({ path }) => path), ...partsOf(archive, "slideLayout")];
  const kept = pages
    .filter(path => keeps.has(path))
    .map(path => ({ path, colorMap: colorMapOf(archive, path) }));
  const sayTheSame = pages.filter(path => !keeps.has(path) && repeatsMaster(archive, path));
  for (const path of partsOf(archive, "slideMaster"))
    editPart(archive, path, xml => {
      if (keeps.has(path)) return xml;
      const mapped = editElement(xml, "p:clrMap", tag => withAttributes(tag, map));
      return hasUsualWords ? mapped : editElement(mapped, "p:txStyles", withWords);
    });
  for (const path of sayTheSame)
    editPart(archive, path, xml =>
      editElement(xml, "a:overrideClrMapping", tag => withAttributes(tag, map)),
    );
  for (const { path, colorMap } of kept)
    if (colorMapOf(archive, path)?.bg1 !== colorMap?.bg1) {
      const own = xmlElement("p:clrMapOvr", {}, xmlElement("a:overrideClrMapping", colorMap));
      const slide = deck.slides.find(one => one.path === path);
      // Other programs draw the master's ground in the master's colours.
      const isPlain = slide && !slide.bgOwn && (slide.background?.type ?? "solid") === "solid";
      editPart(archive, path, xml =>
        editElement(
          removeElement(xml, "p:clrMapOvr"),
          "p:cSld",
          content => (isPlain ? withGround(content) : content) + own,
        ),
      );
    }
}

/**
 * Where a scheme has one colour for both its grounds, the second takes the first from now on: a box that nobody saw would
 * stand out of a slide in two new ones.
 */
export function joinAlikeGrounds({ archive, deck }: OpenedDeck): void {
  const pages = [...deck.slides.map(({ path }) => path), ...partsOf(archive, "slideLayout")];
  for (const master of partsOf(archive, "slideMaster")) {
    const { colors } = parseTheme(
      archive.readText(archive.firstTarget(master, "theme") ?? "") ?? "",
    );
    const { bg1 = "lt1", bg2 = "lt2" } =
      resolveColorMap(archive.readText(master), null, null) ?? {};
    if (!colors[bg1] || colors[bg1] !== colors[bg2]) continue;
    const ofMaster = pages.filter(path => masterOf(archive, path) === master);
    for (const path of [master, ...ofMaster])
      editPart(archive, path, xml => xml.replace(/(?<=<a:schemeClr val=")bg2(?=")/g, "bg1"));
  }
}

/** Gives each master a ground that has none: other programs would show a white one. */
export function nameGround(opened: OpenedDeck): void {
  for (const path of partsOf(opened.archive, "slideMaster"))
    editPart(opened.archive, path, xml =>
      hasBackground(xml) ? xml : editElement(xml, "p:cSld", withGround),
    );
}
