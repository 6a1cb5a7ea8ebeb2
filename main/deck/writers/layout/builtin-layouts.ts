/*
 * Offers a fixed set of standard layouts to decks that lack them and writes one into the package
 * when it is first needed. An offer carries a prefixed key in place of a path; `ensureLayout`
 * recognises the prefix and has `ensureBuiltinLayout` find or make the real part. Layouts are
 * matched by name, so a second request for the same key finds the layout made by the first. Offers
 * and written parts go through the same scaling, so both show the same boxes.
 */
import { appendContent, editOrAddChild, xmlElement } from "../../../common/xml/patch.ts";
import type { SlideSize } from "../../model/index.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { lookup } from "../../reader/values.ts";
import { EMPTY_SPTREE_XML, MASTER_COLORS_XML } from "../file/blank-deck.ts";
import { SLIDE_NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { ensureOverrideContentType, presentationContentType } from "../package/content-types.ts";
import { editPart, nextMasterOrLayoutId, nextPartPath, writePart } from "../package/parts.ts";
import { ensurePartRelationship } from "../package/relationships.ts";
import { listMastersAndLayouts } from "../slide/master-view.ts";
import {
  type LayoutInfo,
  type LayoutPlaceholder,
  layoutPathsOf,
  layoutPlaceholder,
  listLayouts,
  masterOfSlide,
  placeholderShapeXml,
} from "./layouts.ts";

/** What stands before the key of a built-in layout, in the place of a path. */
const BUILTIN_LAYOUT_PREFIX = "builtin:";

/** EMU of a slide of `frame`. */
type BuiltinPlaceholder = readonly [
  type: string,
  idx: string,
  x: number,
  y: number,
  cx: number,
  cy: number,
];

interface BuiltinLayout {
  /**
   * Identifies the layout in a deck: renaming one here makes decks that hold the old name count as
   * lacking it.
   */
  readonly name: string;
  readonly type: string;
  readonly placeholders: readonly BuiltinPlaceholder[];
}

/**
 * The slide that the numbers below are measured on. They are scaled by its sides, so changing it
 * alone would shift every built-in placeholder.
 */
const frame: SlideSize = { cx: 12_192_000, cy: 6_858_000 };
const title: BuiltinPlaceholder = ["title", "", 838200, 365125, 10515600, 1325563];

const BUILTIN_LAYOUTS: Readonly<Record<string, BuiltinLayout>> = {
  titleSlide: {
    name: "Title Slide",
    type: "title",
    placeholders: [
      ["ctrTitle", "", 1524000, 1122363, 9144000, 2387600],
      ["subTitle", "1", 1524000, 3602038, 9144000, 1655762],
    ],
  },
  titleContent: {
    name: "Title and Content",
    type: "obj",
    placeholders: [title, ["body", "1", 838200, 1825625, 10515600, 4351338]],
  },
  sectionHeader: {
    name: "Section Header",
    type: "secHead",
    placeholders: [
      ["title", "", 831850, 4589463, 10515600, 1500187],
      ["body", "1", 831850, 1709738, 10515600, 2852737],
    ],
  },
  twoContent: {
    name: "Two Content",
    type: "twoObj",
    placeholders: [
      title,
      ["body", "1", 838200, 1825625, 5157787, 4351338],
      ["body", "2", 6172200, 1825625, 5181600, 4351338],
    ],
  },
  titleOnly: { name: "Title Only", type: "titleOnly", placeholders: [title] },
  blank: { name: "Blank", type: "blank", placeholders: [] },
};

/**
 * The order in which the children of a master must stand. `editOrAddChild` needs it to put a
 * missing layout list in its right place, after the colour map and before transitions and text
 * styles.
 */
const MASTER_ORDER = [
  "p:cSld",
  "p:clrMap",
  "p:sldLayoutIdLst",
  "mc:AlternateContent",
  "p:transition",
  "p:timing",
  "p:hf",
  "p:txStyles",
  "p:extLst",
];

/** Whether a deck has no layouts with placeholders of its own making: only then are the built-in ones offered. */
export function onlyBuiltinLayouts(layouts: readonly LayoutInfo[]): boolean {
  const names = Object.values(BUILTIN_LAYOUTS).map(({ name }) => name);
  // Layouts without placeholders do not count against a deck, and an empty list passes. "Title
  // Slide" beside an empty "Custom" gives true; an "Agenda" with a body gives false.
  return layouts.every(
    ({ name, placeholders }) => placeholders.length === 0 || names.includes(name),
  );
}

/** The built-in layouts whose names a deck lacks, fitted to its slides. */
export function builtinLayoutOffers(size: SlideSize, present: ReadonlySet<string>): LayoutInfo[] {
  return Object.entries(BUILTIN_LAYOUTS)
    .filter(([, { name }]) => !present.has(name))
    .map(([key, { name, type, placeholders }]) => ({
      path: BUILTIN_LAYOUT_PREFIX + key,
      name,
      layoutType: type,
      placeholders: placeholders.map(one => scaleBuiltinPlaceholder(one, size)),
    }));
}

function scaleBuiltinPlaceholder(
  [type, idx, x, y, cx, cy]: BuiltinPlaceholder,
  size: SlideSize,
): LayoutPlaceholder {
  // Width and height scale apart, so proportions may change. On a slide of 9144000 by 6858000 the
  // title's x of 838200 becomes 628650 and its cx of 10515600 becomes 7886700, while y and cy
  // stay.
  const across = (value: number) => Math.round((value / frame.cx) * size.cx);
  const down = (value: number) => Math.round((value / frame.cy) * size.cy);
  return layoutPlaceholder(type, idx, { x: across(x), y: down(y), cx: across(cx), cy: down(cy) });
}

/** Letters become smaller when they no longer fit, as in the layouts of other programs. */
const SHRINKING = "<a:bodyPr><a:normAutofit/></a:bodyPr>";

function builtinLayoutXml({ name, type, placeholders }: BuiltinLayout, size: SlideSize): string {
  // Shape numbers start at 2, which leaves 1 to the shape tree's own group.
  const shapes = placeholders.map((one, i) =>
    placeholderShapeXml(scaleBuiltinPlaceholder(one, size), i + 2, SHRINKING),
  );
  const content = xmlElement("p:cSld", { name }, appendContent(EMPTY_SPTREE_XML, shapes.join("")));
  return (
    XML_DECLARATION +
    xmlElement("p:sldLayout", { ...SLIDE_NAMESPACES, type }, content + MASTER_COLORS_XML)
  );
}

/**
 * Prefers the master of the first layout that names one; only when no layout does is the first
 * listed master taken.
 */
function masterForNewLayout(archive: PptxArchive): string | undefined {
  return (
    layoutPathsOf(archive)
      .map(path => archive.firstTarget(path, "slideMaster"))
      .find(Boolean) ?? listMastersAndLayouts(archive)[0]?.partPath
  );
}

/**
 * The path of the layout with a built-in one's name, of the whole deck or of one master; it is made when there is none.
 * Null for an unknown key.
 */
export function ensureBuiltinLayout(
  archive: PptxArchive,
  size: SlideSize,
  key: string,
  ofMaster?: string,
): string | null {
  const builtin = lookup(BUILTIN_LAYOUTS, key);
  if (!builtin) return null;
  // Without `ofMaster` a layout of any master will do. With it, the same name under another master
  // does not count, and a second layout of that name may be made.
  const present = listLayouts(archive, ofMaster).find(({ name }) => name === builtin.name);
  if (present) return present.path;
  const master = ofMaster ?? masterForNewLayout(archive);
  // Also null when no master can be found. This stands before the first write, so a failure leaves
  // the package as it was.
  if (master === undefined || !archive.has(master)) return null;
  const path = nextPartPath(archive, "ppt/slideLayouts/slideLayout", ".xml");
  writePart(archive, path, builtinLayoutXml(builtin, size));
  // Layout and master must know each other: this is the layout's way to its master, and the
  // relationship in `entry` is the way back.
  ensurePartRelationship(archive, path, "slideMaster", master);
  ensureOverrideContentType(archive, path, presentationContentType("slideLayout"));
  // Masters and layouts share one range of ids in a presentation, so the number must be new among
  // both.
  const entry = xmlElement("p:sldLayoutId", {
    id: nextMasterOrLayoutId(archive, "layout"),
    "r:id": ensurePartRelationship(archive, master, "slideLayout", path),
  });
  // The relationship alone is not enough: a master's layouts are those in its list, which is
  // created here if the master has none.
  editPart(archive, master, xml =>
    editOrAddChild(xml, "p:sldLayoutIdLst", MASTER_ORDER, list => appendContent(list, entry)),
  );
  return path;
}

/** The path of the layout for a slide that a path or a built-in one's key names; as `ensureBuiltinLayout`. */
export function ensureLayout(opened: OpenedDeck, slideIndex: number, name: string): string | null {
  // A real path comes back unchecked; `switchSlideLayout` tests whether it is a layout.
  if (!name.startsWith(BUILTIN_LAYOUT_PREFIX)) return name;
  const key = name.slice(BUILTIN_LAYOUT_PREFIX.length);
  const { archive, deck } = opened;
  // Keeps to the slide's present master, so that choosing a built-in layout does not move the
  // slide to another master's theme.
  return ensureBuiltinLayout(archive, deck.size, key, masterOfSlide(opened, slideIndex));
}
