/*
 * Makes the XML pieces of a cell format from the old piece and a style change. The font and border
 * functions return undefined when the change does not concern them, which lets the caller keep the
 * old index. Alignment and protection sit inside the format itself, so they are built anew each
 * time and come back as an empty string when there is nothing to write.
 */
import {
  childSpans,
  childXml,
  contentOf,
  ownAttribute,
  removeChildren,
  replaceContent,
  xmlElement,
} from "../../common/xml/patch.ts";
import { isOn, onlyIfOn } from "../package/elements.ts";
import type { BorderEdit, StyleDelta } from "../records/cell-edits.ts";
import { setsSomething } from "../worksheet/frame.ts";
import { colorElement } from "./colors.ts";

// The pieces of a cell format, each made from the old piece and a change.

/** The font with a change; nothing when the change says nothing of fonts. */
export function applyFontDelta(font: string, delta: StyleDelta): string | undefined {
  const {
    bold,
    italic,
    underline,
    underlineStyle,
    strikethrough,
    fontSize,
    fontColor,
    fontFamily,
  } = delta;
  const line = underlineStyle === "double" ? '<u val="double"/>' : "<u/>";
  // Each entry holds the given value, the children it replaces and the element to write. Elements
  // are built even for values that were not given, such as a size of undefined; the filter below
  // drops those.
  const changes: [given: unknown, replaces: string[], element: string][] = [
    [bold, ["b"], "<b/>"],
    [italic, ["i"], "<i/>"],
    [underline ?? underlineStyle, ["u"], line],
    [strikethrough, ["strike"], "<strike/>"],
    [fontSize, ["sz"], `<sz val="${fontSize}"/>`],
    [fontColor, ["color"], colorElement(fontColor ?? "")],
    // With its scheme a font would go on following the theme.
    [fontFamily, ["name", "scheme"], xmlElement("name", { val: fontFamily })],
  ];
  const given = changes.filter(([value]) => value !== undefined);
  if (given.length === 0) return undefined;
  const kept = removeChildren(
    font,
    given.flatMap(([, replaces]) => replaces),
  );
  // A given but falsy value removes the old child and adds nothing, so bold set to false just
  // drops the b element. New elements go ahead of the kept ones.
  const added = given.map(([value, , element]) => (value ? element : "")).join("");
  return xmlElement("font", {}, added + contentOf(kept));
}

export function solidFillXml(color: string): string {
  return `<fill><patternFill patternType="solid">${colorElement(color, "fgColor")}<bgColor indexed="64"/></patternFill></fill>`;
}

/**
 * The sides are written in this order, with the diagonal after them, as the file format expects of
 * a border.
 */
const BORDER_SIDES = [
  ["left", "borderLeft"],
  ["right", "borderRight"],
  ["top", "borderTop"],
  ["bottom", "borderBottom"],
] as const;

/** The border with a change; nothing when the change says nothing of borders. */
export function applyBorderDelta(border: string, delta: StyleDelta): string | undefined {
  if (BORDER_SIDES.every(([, member]) => delta[member] === undefined)) return undefined;
  // An undefined edit keeps the old side, whereas null clears it by writing the element without a
  // style.
  const sideXml = (side: string, edit?: BorderEdit) =>
    edit === undefined
      ? (childXml(border, side) ?? "")
      : xmlElement(side, { style: edit?.style }, edit?.color && colorElement(edit.color));
  const sides = BORDER_SIDES.map(([side, member]) => sideXml(side, delta[member]));
  return replaceContent(border, sides.join("") + sideXml("diagonal"));
}

const PRESERVED_ALIGNMENT_ATTRIBUTES = [
  "relativeIndent",
  "justifyLastLine",
  "shrinkToFit",
  "readingOrder",
];

export function buildAlignmentXml(format: string, delta: StyleDelta): string {
  const base = childXml(format, "alignment");
  const old = (name: string) => ownAttribute(base, name) || null;
  // Zero is the default of both amounts, so a given 0 becomes null and the attribute is left out
  // rather than written as 0.
  const amount = (name: "textRotation" | "indent") =>
    delta[name] === undefined ? old(name) : delta[name] || null;
  const attributes: Record<string, string | number | null> = {
    horizontal: delta.horizontalAlignment ?? old("horizontal"),
    vertical: delta.verticalAlignment ?? old("vertical"),
    wrapText: onlyIfOn(delta.wrapText ?? isOn(base, "wrapText")),
    textRotation: amount("textRotation"),
    indent: amount("indent"),
  };
  const understood = childSpans(format).every(
    ({ name }) => name === "alignment" || name === "protection",
  );
  // These attributes cannot be set by a change and are carried over from the old alignment. They
  // need company: a lone shrinkToFit in a format without applyAlignment is not kept. A child
  // element other than alignment or protection also stops them from being carried over.
  if (understood && (setsSomething(attributes) || isOn(format, "applyAlignment")))
    for (const name of PRESERVED_ALIGNMENT_ATTRIBUTES) attributes[name] = old(name);
  return setsSomething(attributes) ? xmlElement("alignment", attributes) : "";
}

export function buildProtectionXml(format: string, delta: StyleDelta): string {
  const base = childXml(format, "protection");
  // Cells are locked by default, so a missing attribute reads as locked and only the unlocked
  // state is written, as 0.
  const locked =
    delta.protectionLocked ?? (ownAttribute(base, "locked") === undefined || isOn(base, "locked"));
  const attributes = {
    locked: locked ? null : 0,
    hidden: onlyIfOn(delta.protectionHidden ?? isOn(base, "hidden")),
  };
  return setsSomething(attributes) ? xmlElement("protection", attributes) : "";
}
