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
import type { OpenedDeck } from "../../reader/index.ts";
import { hasBackground } from "../../reader/slide/background.ts";
import { resolveColorMap } from "../../reader/theme/color-map.ts";
import { hexToRgb, rgbToHsl } from "../../reader/theme/color-math.ts";
import { parseTheme } from "../../reader/theme/theme.ts";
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
const wordLevels = [1, 2, 3, 4, 5, 6, 7, 8, 9]
  .map(level => xmlElement(`a:lvl${level}pPr`, {}, xmlElement("a:defRPr", {}, schemeFill("tx1"))))
  .join("");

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

const mastersOf = ({ archive }: OpenedDeck) =>
  [...archive.entries.keys()].filter(path => /^ppt\/slideMasters\/slideMaster\d+\.xml$/.test(path));

/** The scheme of a deck with light words on a dark ground, as an edit names it; nothing for any other deck. */
export function darkSchemeOf(opened: OpenedDeck): Colors | undefined {
  const { archive } = opened;
  const [master] = mastersOf(opened);
  if (resolveColorMap(master && archive.readText(master), "", "")?.bg1 !== "dk1") return undefined;
  const { colors } = parseTheme(archive.readText(archive.firstTarget(master, "theme") ?? "") ?? "");
  return { dk1: colors.lt1, lt1: colors.dk1, dk2: colors.lt2, lt2: colors.dk2 };
}

/**
 * Has the masters take ground and words from the slots of a new scheme where they belong. Where a master names no colour
 * for its words, each program takes its own, which is black. A ground of another kind, as a picture, keeps its words.
 */
export function nameWords(opened: OpenedDeck, colors: Colors): void {
  const { archive } = opened;
  if (colors.dk1 === undefined || colors.lt1 === undefined) return;
  const map = roles[isDarkScheme(colors) ? "dark" : "light"];
  const hasUsualWords = elementXml(archive.readText(PRESENTATION_PATH) ?? "", "p:defaultTextStyle");
  if (!hasUsualWords)
    editPart(archive, PRESENTATION_PATH, xml =>
      editElement(xml, "p:presentation", whole =>
        putChild(whole, xmlElement("p:defaultTextStyle", {}, wordLevels), PRESENTATION_ORDER),
      ),
    );
  const withWords = (styles: string) =>
    editChildren(styles, ["p:titleStyle", "p:bodyStyle", "p:otherStyle"], style =>
      childXml(style, ["a:defPPr", "a:lvl1pPr"]) ? style : replaceContent(style, wordLevels),
    );
  for (const path of mastersOf(opened))
    editPart(archive, path, xml => {
      if (hasBackground(xml) && !elementXml(xml, "p:bg")?.includes(`val="bg1"`)) return xml;
      const mapped = editElement(xml, "p:clrMap", tag => withAttributes(tag, map));
      return hasUsualWords ? mapped : editElement(mapped, "p:txStyles", withWords);
    });
}

/** Gives each master a ground that has none: other programs would show a white one. */
export function nameGround(opened: OpenedDeck): void {
  for (const path of mastersOf(opened))
    editPart(opened.archive, path, xml =>
      hasBackground(xml)
        ? xml
        : editElement(xml, "p:cSld", content => putChild(content, ground, ["p:bg", "p:spTree"])),
    );
}
