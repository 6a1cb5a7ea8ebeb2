/*
 * Gathers what slides take from the parts behind them into one reading context, in two layers. The
 * lower layer holds theme, master and presentation, and depends on the master and the colour map;
 * the upper one copies it and adds the layout. Both are built through the archive's derive, each
 * with a key, the parts it draws on and a function that builds it. Whatever changes the result
 * must therefore show in the key or in the list of parts.
 */
import { ReadingBudget } from "../budget.ts";
import type { SlideReadContext } from "../context.ts";
import {
  imageRelsMap,
  type PptxArchive,
  presentationPath,
  type SlideChain,
} from "../package/archive.ts";
import { relsPathOf } from "../package/part-paths.ts";
import { parseDefaultTextStyle, parseMasterTextStyles } from "../text/list-style.ts";
import { oldFontsIn } from "../text/old-fonts.ts";
import { parsePlaceholders } from "../text/placeholders.ts";
import { type ColorMap, resolveColorMap } from "../theme/color-map.ts";
import { parseTheme } from "../theme/theme.ts";

const tableStylesPath = "ppt/tableStyles.xml";

/**
 * What a slide inherits from its theme, master, layout and presentation, in the colours of its own colour map. Slides
 * with the same layout and colours share it.
 */
export function inheritedContext(
  archive: PptxArchive,
  chain: SlideChain,
  slideXml: string,
  budget = new ReadingBudget(),
): SlideReadContext {
  const { layoutPath, masterPath } = chain;
  // A slide's own colour map goes first. Otherwise the map follows from master and layout alone,
  // so the layout's path is enough of a key.
  const clrMap =
    resolveColorMap(undefined, undefined, slideXml) ??
    archive.derive(`colours ${layoutPath}`, [layoutPath, masterPath], () =>
      resolveColorMap(textOf(archive, masterPath), textOf(archive, layoutPath), undefined),
    );
  const master = masterContext(archive, chain, clrMap, budget);
  // The colour map is in the key because two slides of one layout can differ in it. The master's
  // parts are listed as well, since the result includes all of the master's context.
  return archive.derive(
    `layout ${JSON.stringify([layoutPath, clrMap])}`,
    withRels(layoutPath, masterPath, chain.themePath, presentationPath, tableStylesPath),
    (): SlideReadContext => {
      const root = archive.readTree(layoutPath, budget);
      return {
        ...master,
        layoutBg: textOf(archive, layoutPath),
        layoutMediaRels: mediaRelsOf(archive, layoutPath),
        layoutPlaceholders: root && parsePlaceholders(root, master.theme),
      };
    },
  );
}

/** What all layouts of one master have in common. */
function masterContext(
  archive: PptxArchive,
  { masterPath, themePath }: SlideChain,
  clrMap: ColorMap | undefined,
  budget: ReadingBudget,
): SlideReadContext {
  const make = (): SlideReadContext => {
    const themeXml = textOf(archive, themePath);
    const tableStyles = textOf(archive, tableStylesPath);
    budget.spendOnXml(themeXml);
    budget.spendOnXml(tableStyles);
    const theme = themeXml === undefined ? undefined : parseTheme(themeXml);
    // This must come before the placeholders and text styles are parsed, as they receive the
    // theme. It writes into the theme, which is why each colour map needs a theme parsed for it.
    if (theme && clrMap) theme.clrMap = clrMap;
    const master = archive.readTree(masterPath, budget);
    const presentation = archive.readTree(presentationPath, budget);
    // A part that is missing or gives no tree leaves its fields undefined, and the rest is still
    // built.
    return {
      theme,
      themeMediaRels: mediaRelsOf(archive, themePath),
      masterBg: textOf(archive, masterPath),
      masterMediaRels: mediaRelsOf(archive, masterPath),
      masterPlaceholders: master && parsePlaceholders(master, theme),
      masterTextStyles: master && parseMasterTextStyles(master, theme),
      defaultTextStyle: presentation && parseDefaultTextStyle(presentation, theme),
      tableStyles,
      oldFonts: oldFontsIn(archive),
    };
  };
  const parts = withRels(masterPath, themePath, presentationPath, tableStylesPath);
  return archive.derive(`master ${JSON.stringify([masterPath, clrMap])}`, parts, make);
}

/**
 * Each part goes with its relationships file, because the picture maps are read from there. An
 * undefined path stays in the list as undefined.
 */
function withRels(...paths: readonly (string | undefined)[]): (string | undefined)[] {
  return paths.flatMap(path => [path, path && relsPathOf(path)]);
}

function textOf(archive: PptxArchive, path: string | undefined): string | undefined {
  return path === undefined ? undefined : (archive.readText(path) ?? undefined);
}

/**
 * Undefined for a missing part, not an empty map, so that a fallback with ?? can still take
 * another map.
 */
function mediaRelsOf(archive: PptxArchive, path: string | undefined) {
  return path !== undefined && archive.has(path) ? imageRelsMap(archive, path) : undefined;
}
