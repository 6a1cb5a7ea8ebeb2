/*
 * Turns the XML of a numbering part into two maps by list id: the full definitions, and whether a
 * list has bullets or numbers. Abstract definitions are read first, including levels borrowed
 * through numbering styles. Each list then starts from a copy of its abstract levels and lays its
 * own overrides on top. `readNumberingLevel` reads a level in both places, so both give the same
 * shape.
 */
import type { DocxNumbering, NumberingDef, NumberingLevel } from "../model/index.ts";
import { rootOf } from "../package/relationships.ts";
import {
  attributesOf,
  childrenNamed,
  elementsOf,
  firstChild,
  isOn,
  type Maybe,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import { defined, integerOf, notEmpty, oneOf, positive } from "../xml/values.ts";
import { parseCustomNumberFormat } from "./number-formats.ts";

/**
 * Keyed by the level's number, 0 to 8.
 */
type Levels = Map<number, NumberingLevel>;

/** The lists that a numbering part defines. Fails on a part that is not well-formed. */
export function readNumbering(xml: string | undefined): DocxNumbering {
  const root = rootOf(xml, "w:numbering");
  const abstracts = readAbstractLevels(root);
  const numbering: DocxNumbering = { formats: new Map(), defs: new Map() };
  for (const instance of childrenNamed(root, "w:num")) {
    const numId = instance.attributes["w:numId"];
    const abstractNumId = valOf(instance, "w:abstractNumId");
    // Ids are strings, so "0" passes here; only a missing or empty one skips the list.
    if (!numId || !abstractNumId) continue;
    // The levels are copied into a new map because several lists may share an abstract definition,
    // and an override of one must not reach the others. An unknown abstract id gives a list
    // without levels.
    const def: NumberingDef = {
      numId,
      abstractNumId,
      levels: new Map(abstracts.get(abstractNumId)),
      startOverrides: new Map(),
    };
    // An override may carry a start, a level or both. A level replaces the inherited one as a
    // whole; nothing is merged.
    for (const [ilvl, override] of byLevel(instance, "w:lvlOverride")) {
      const start = integerOf(valOf(override, "w:startOverride"));
      const level = firstChild(override, "w:lvl");
      if (start !== undefined) def.startOverrides.set(ilvl, start);
      if (level) def.levels.set(ilvl, readNumberingLevel(level));
    }
    numbering.defs.set(numId, def);
    // The outermost level decides for the whole list. A list without a level 0 counts as ordered.
    numbering.formats.set(numId, def.levels.get(0)?.numFmt === "bullet" ? "bullet" : "ordered");
  }
  return numbering;
}

/** The children of that name with their levels. The format has nine. */
function byLevel(parent: XmlElement, name: string): [number, XmlElement][] {
  // A level without a readable number becomes -1 and is dropped with those out of range.
  return childrenNamed(parent, name)
    .map((child): [number, XmlElement] => [integerOf(child.attributes["w:ilvl"]) ?? -1, child])
    .filter(([ilvl]) => ilvl >= 0 && ilvl <= 8);
}

/** A chain of links is one or two long; a longer one is a forged file's. */
const longestChain = 64;

/** The levels of each abstract definition, with those that it takes from a numbering style. */
function readAbstractLevels(root: Maybe): Map<string, Levels> {
  const levels = new Map<string, Levels>();
  const linkedStyles = new Map<string, string>();
  const definitionOfStyle = new Map<string | undefined, string>();
  for (const abstract of childrenNamed(root, "w:abstractNum")) {
    const id = abstract.attributes["w:abstractNumId"];
    if (!id) continue;
    levels.set(
      id,
      new Map(byLevel(abstract, "w:lvl").map(([ilvl, level]) => [ilvl, readNumberingLevel(level)])),
    );
    const linked = valOf(abstract, "w:numStyleLink");
    const style = valOf(abstract, "w:styleLink");
    if (linked) linkedStyles.set(id, linked);
    if (style) definitionOfStyle.set(style, id);
  }
  // Links are followed only after all definitions are read, as one may point to a style that a
  // later definition provides. If A links to a style that B defines, the chain is [B, A]. The
  // check for ids already in the chain ends a circle of links.
  for (const id of linkedStyles.keys()) {
    const chain = [id];
    let next = definitionOfStyle.get(linkedStyles.get(id));
    while (next && !chain.includes(next) && chain.length < longestChain) {
      chain.unshift(next);
      next = definitionOfStyle.get(linkedStyles.get(next));
    }
    // The far end of the chain comes first and the definition itself last, so its own levels win
    // over borrowed ones. Definitions in between add nothing here.
    levels.set(
      id,
      new Map([chain[0] as string, id].flatMap(from => [...(levels.get(from) ?? [])])),
    );
  }
  return levels;
}

function readNumberingLevel(level: XmlElement): NumberingLevel {
  const indent = attributesOf(firstChild(level, "w:pPr"), "w:ind");
  const rPr = firstChild(level, "w:rPr");
  const fonts = attributesOf(rPr, "w:rFonts");
  // A hanging indent excludes a first-line indent: when both are written, `firstLine` is left out
  // below.
  const hanging = positive(integerOf(indent["w:hanging"]));
  const { numFmt = "decimal", customFormat } = readLevelNumberFormat(level);
  return defined({
    numFmt,
    lvlText: valOf(level, "w:lvlText") ?? "",
    start: integerOf(valOf(level, "w:start")) ?? 0,
    restart: integerOf(valOf(level, "w:lvlRestart")),
    inDigits: isOn(level, "w:isLgl"),
    customFormat,
    suff: oneOf(valOf(level, "w:suff"), "space", "nothing", "tab"),
    indentLeft: positive(integerOf(indent["w:left"] ?? indent["w:start"])),
    hanging,
    firstLine: hanging ? undefined : positive(integerOf(indent["w:firstLine"])),
    szHalfPoints: positive(integerOf(valOf(rPr, "w:sz"))),
    font: notEmpty(fonts["w:ascii"] ?? fonts["w:hAnsi"] ?? fonts["w:eastAsia"]),
  });
}

/**
 * A plain `w:numFmt` decides at once. Otherwise the format is looked for in the alternatives: a
 * custom one from the choice if it can be parsed, then an ordinary one from the choice, then the
 * fallback's. If none is found, the caller takes "decimal".
 */
function readLevelNumberFormat(level: XmlElement): Partial<NumberingLevel> {
  if (firstChild(level, "w:numFmt")) return { numFmt: valOf(level, "w:numFmt") };
  // Compares only the end of the name, so the prefix may be any.
  const named = (parent: Maybe, ending: string) =>
    elementsOf(parent).find(({ name }) => name.endsWith(ending));
  const alternatives = named(level, ":AlternateContent");
  const { "w:val": numFmt, "w:format": customFormat } = attributesOf(
    named(alternatives, ":Choice"),
    "w:numFmt",
  );
  if (numFmt === "custom" && parseCustomNumberFormat(customFormat)) return { numFmt, customFormat };
  return {
    numFmt:
      numFmt && numFmt !== "custom" ? numFmt : valOf(named(alternatives, ":Fallback"), "w:numFmt"),
  };
}
