import type { SlideReadContext } from "../context.ts";
import {
  imageRelsMap,
  type PptxArchive,
  presentationPath,
  type SlideChain,
} from "../package/archive.ts";
import { relsPathOf } from "../package/part-paths.ts";
import { parseDefaultTextStyle, parseMasterTextStyles } from "../text/list-style.ts";
import { parsePlaceholders } from "../text/placeholders.ts";
import { resolveColorMap } from "../theme/color-map.ts";
import { parseTheme } from "../theme/theme.ts";

const tableStylesPath = "ppt/tableStyles.xml";

/**
 * What a slide inherits from its theme, master, layout and presentation, in the colours of its own colour map. Slides
 * with the same layout and colours share it.
 */
export function inheritedContext(
  archive: PptxArchive,
  { layoutPath, masterPath, themePath }: SlideChain,
  slideXml: string,
): SlideReadContext {
  const textOf = (path: string | undefined) =>
    path === undefined
      ? undefined
      : archive.derive(`text ${path}`, [path], () => archive.readText(path) ?? undefined);
  const layoutXml = textOf(layoutPath);
  const masterXml = textOf(masterPath);
  const clrMap = resolveColorMap(masterXml, layoutXml, slideXml);
  const parts = [layoutPath, masterPath, themePath].flatMap(path =>
    path === undefined ? [] : [path, relsPathOf(path)],
  );

  const mediaRelsOf = (path: string | undefined) =>
    path !== undefined && archive.has(path) ? imageRelsMap(archive, path) : undefined;

  const make = (): SlideReadContext => {
    const themeXml = textOf(themePath);
    const theme = themeXml === undefined ? undefined : parseTheme(themeXml);
    if (theme && clrMap) theme.clrMap = clrMap;
    const presentationXml = textOf(presentationPath);
    return {
      theme,
      themeMediaRels: mediaRelsOf(themePath),
      layoutBg: layoutXml,
      layoutMediaRels: mediaRelsOf(layoutPath),
      layoutPlaceholders: layoutXml === undefined ? undefined : parsePlaceholders(layoutXml, theme),
      masterBg: masterXml,
      masterMediaRels: mediaRelsOf(masterPath),
      masterPlaceholders: masterXml === undefined ? undefined : parsePlaceholders(masterXml, theme),
      masterTextStyles:
        masterXml === undefined ? undefined : parseMasterTextStyles(masterXml, theme),
      defaultTextStyle:
        presentationXml === undefined ? undefined : parseDefaultTextStyle(presentationXml, theme),
      tableStyles: textOf(tableStylesPath),
    };
  };
  return archive.derive(
    `inherited ${JSON.stringify([layoutPath, clrMap])}`,
    [...parts, presentationPath, tableStylesPath],
    make,
  );
}
