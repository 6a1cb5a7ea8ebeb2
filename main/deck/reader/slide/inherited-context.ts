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
import { parseTheme, type Theme } from "../theme/theme.ts";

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
    path === undefined ? undefined : (archive.readText(path) ?? undefined);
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
    const read = <T>(xml: string | undefined, parse: (xml: string, theme?: Theme) => T) =>
      xml === undefined ? undefined : parse(xml, theme);
    return {
      theme,
      themeMediaRels: mediaRelsOf(themePath),
      layoutBg: layoutXml,
      layoutMediaRels: mediaRelsOf(layoutPath),
      layoutPlaceholders: read(layoutXml, parsePlaceholders),
      masterBg: masterXml,
      masterMediaRels: mediaRelsOf(masterPath),
      masterPlaceholders: read(masterXml, parsePlaceholders),
      masterTextStyles: read(masterXml, parseMasterTextStyles),
      defaultTextStyle: read(textOf(presentationPath), parseDefaultTextStyle),
      tableStyles: textOf(tableStylesPath),
    };
  };
  return archive.derive(
    `inherited ${JSON.stringify([layoutPath, clrMap])}`,
    [...parts, presentationPath, tableStylesPath],
    make,
  );
}
