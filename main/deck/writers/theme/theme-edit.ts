import {
  editChildren,
  editElement,
  replaceContent,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { editPart } from "../package/parts.ts";
import { hexColorVal } from "../paint/fill.ts";

const THEME_SCHEME_SLOTS =
  "dk1 lt1 dk2 lt2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split(" ");

/** New colours and fonts for a deck; what it leaves out stays as it is. */
export interface ThemeEdit {
  name: string;
  /** "#RRGGBB" by slot of the scheme; the "#" may be missing. */
  colors: Readonly<Record<string, string | undefined>>;
  majorFont?: string | undefined;
  minorFont?: string | undefined;
}

/** Whether nothing of a scheme before shows through these colours. */
export function isWholeScheme(colors: ThemeEdit["colors"]): boolean {
  return THEME_SCHEME_SLOTS.every(slot => colors[slot] !== undefined);
}

/** A theme part with the name and colours of its scheme and its latin fonts as the edit gives them. */
function rewriteThemeXml(xml: string, { name, colors, majorFont, minorFont }: ThemeEdit): string {
  let theme = editElement(xml, "a:clrScheme", scheme =>
    THEME_SCHEME_SLOTS.reduce(
      (text, slot) => {
        const color = colors[slot];
        if (color === undefined) return text;
        const rgb = xmlElement("a:srgbClr", { val: hexColorVal(color) });
        return editChildren(text, `a:${slot}`, old => replaceContent(old, rgb));
      },
      withAttributes(scheme, { name }),
    ),
  );
  for (const [font, typeface] of Object.entries({
    "a:majorFont": majorFont,
    "a:minorFont": minorFont,
  }))
    theme = editElement(theme, font, faces =>
      editChildren(faces, "a:latin", latin => withAttributes(latin, { typeface })),
    );
  return theme;
}

/** Writes the edit into every theme of the deck, and tells how many changed. */
export function rewriteAllThemes({ archive }: OpenedDeck, edit: ThemeEdit): number {
  const themes = [...archive.entries.keys()].filter(path =>
    /^ppt\/theme\/theme\d+\.xml$/.test(path),
  );
  return themes.filter(path => {
    const before = archive.readBytes(path);
    editPart(archive, path, xml => rewriteThemeXml(xml, edit));
    return archive.readBytes(path) !== before;
  }).length;
}
