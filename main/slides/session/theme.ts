import {
  type OpenedDeck,
  parseTheme,
  resolveColorMap,
  type Theme,
} from "../../deck/reader/index.ts";

/** The theme of a slide, by default the first, with the slide's colour map. Nothing when it cannot be read. */
export function themeOf(
  { archive, deck }: OpenedDeck,
  slidePath = deck.slides[0]?.path,
): Theme | undefined {
  if (slidePath === undefined) return undefined;
  const text = (path: string | undefined) => (path ? archive.readText(path) : null);
  try {
    const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(slidePath);
    const parts = [slidePath, layoutPath, masterPath, themePath];
    return archive.derive(`theme of ${slidePath}`, parts, () => {
      const xml = text(themePath);
      const clrMap = resolveColorMap(text(masterPath), text(layoutPath), text(slidePath));
      return xml ? { ...parseTheme(xml), clrMap } : undefined;
    });
  } catch {
    return undefined;
  }
}
