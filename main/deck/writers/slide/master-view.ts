/*
 * Lists the masters and layouts of a package and turns one of them into a slide model, so that
 * code made for slides can show and edit it. The paths in the list are what the loader takes. The
 * loader follows the chain from layout to master to theme for colours, text styles and pictures,
 * and gives a layout the master's placeholders, background and drawn shapes on top.
 */
import { posix } from "node:path";
import { attributeOf, findTag } from "../../../common/xml/tags.ts";
import type { SlideModel } from "../../model/index.ts";
import {
  buildSlideModel,
  decorationShapes,
  imageRelsMap,
  type PptxArchive,
  parseMasterTextStyles,
  parsePlaceholders,
  parseTheme,
  resolveColorMap,
  resolveRelTarget,
  type SlideReadContext,
} from "../../reader/index.ts";
import { hidesMasterShapes } from "../../reader/slide/decorations.ts";

export interface MasterLayoutEntry {
  readonly partPath: string;
  readonly kind: "master" | "layout";
  readonly name: string;
}

/** The number in a part's name; 0 when it has none. */
export function partNumber(path: string): number {
  // The digits must stand right before a final .xml: slideLayout12.xml gives 12,
  // slideLayout12.xml.rels gives 0.
  return Number(/(\d+)\.xml$/.exec(path)?.[1] ?? 0);
}

/** The name that a slide, layout or master gives itself. */
export function cSldNameOr(xml: string, fallback: string): string {
  const tag = findTag(xml, "p:cSld");
  // An empty name counts as none, hence || and not ??.
  return (tag && attributeOf(xml, tag, "name")) || fallback;
}

/** Every master, each followed by its layouts, in the order of their numbers. */
export function listMastersAndLayouts(archive: PptxArchive): MasterLayoutEntry[] {
  const byNumber = (one: string, other: string) => partNumber(one) - partNumber(other);
  const entry = (partPath: string, kind: MasterLayoutEntry["kind"]) => {
    const name = cSldNameOr(archive.readText(partPath) ?? "", posix.basename(partPath, ".xml"));
    return { partPath, kind, name };
  };
  // Layouts come from the master's relationships, so each stands behind the master that refers to
  // it; their targets are resolved against the master's path.
  const layoutsOf = (master: string) =>
    [...archive.readRels(master).values()]
      .filter(({ type }) => type.endsWith("/slideLayout"))
      .map(({ target }) => resolveRelTarget(master, target))
      .sort(byNumber);
  // Sorting by number puts slideMaster2 before slideMaster10, which a sort by text would not.
  return [...archive.entries.keys()]
    .filter(path => /^ppt\/slideMasters\/slideMaster\d+\.xml$/.test(path))
    .sort(byNumber)
    .flatMap(master => [
      entry(master, "master"),
      ...layoutsOf(master).map(path => entry(path, "layout")),
    ]);
}

/** A master or layout as a slide, to be shown and edited like one; null when there is no such part. */
export function loadMasterOrLayoutView(archive: PptxArchive, path: string): SlideModel | null {
  const slideXml = archive.readText(path);
  if (slideXml === null) return null;
  const isMaster = path.includes("/slideMasters/");
  const masterPath = isMaster ? path : archive.firstTarget(path, "slideMaster");
  const textOf = (part = "") => archive.readText(part) ?? undefined;
  const masterXml = textOf(masterPath);
  const themePath = archive.firstTarget(masterPath, "theme");
  const themeXml = textOf(themePath);
  const theme = themeXml === undefined ? undefined : parseTheme(themeXml);
  const clrMap = resolveColorMap(masterXml, isMaster ? undefined : slideXml, undefined);
  // This has to come before the text styles are parsed below, as they get this same theme object.
  if (theme && clrMap) theme.clrMap = clrMap;
  const ctx: SlideReadContext = {
    theme,
    themeMediaRels: themePath === undefined ? undefined : imageRelsMap(archive, themePath),
    mediaRels: imageRelsMap(archive, path),
    tableStyles: textOf("ppt/tableStyles.xml"),
    masterTextStyles: masterXml === undefined ? undefined : parseMasterTextStyles(masterXml, theme),
  };
  // A master inherits from no other part here, and a layout whose master cannot be read is built
  // from its own content alone.
  if (isMaster || masterPath === undefined || masterXml === undefined)
    return buildSlideModel({ path, slideXml, masterPath, ctx });

  const masterMediaRels = imageRelsMap(archive, masterPath);
  const inherited = {
    masterPlaceholders: parsePlaceholders(masterXml, theme),
    masterBg: masterXml,
    masterMediaRels,
  };
  const view = buildSlideModel({ path, slideXml, masterPath, ctx: { ...ctx, ...inherited } });
  // The shapes come from the master's XML, so their pictures are looked up in the master's
  // relationships, not the layout's.
  const behind = hidesMasterShapes(slideXml, "p:sldLayout")
    ? []
    : decorationShapes(masterXml, { theme, mediaRels: masterMediaRels });
  if (behind.length > 0) view.decorations = behind;
  return view;
}
