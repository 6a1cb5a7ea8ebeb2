/*
 * Flattens styles into direct properties. What the document's defaults, a chain of styles and the
 * element itself say is merged from the farthest to the nearest, so that the result leans on no
 * style of its document. Fonts, sizes, indents and tab stops are taken as computed by `Looks` and
 * laid over the merged XML. A paragraph also asks for the run properties of its own mark. Runs and
 * paragraphs are remembered by their input, while tables are worked out on each call.
 */
import { fontForWords } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import {
  childXml,
  childXmls,
  nameOf,
  ownAttribute,
  putChild,
  removeChildren,
  xmlElement,
} from "../../../../main/common/xml/patch.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import { type Changes, changed } from "../model/properties.ts";
import type { Looks } from "../showing/looks.ts";
import { typeChanges } from "./format.ts";

/** What each of them says adds to what others have said. */
const ADDED = /^w:spacing$/;
/** They name something in the file, or its history. */
const OWN =
  /^w:(?:lang|pStyle|rStyle|numPr|ind|rPr|sectPr|divId|cnfStyle|framePr|rFonts|ins|del|move\w+|\w+Change)$/;
const TABLE_ORDER =
  "w:tblW w:jc w:tblCellSpacing w:tblInd w:tblBorders w:shd w:tblLayout w:tblCellMar w:tblLook".split(
    " ",
  );
/**
 * The first layer of a paragraph. Where the styles are silent about spacing, this keeps the other
 * document's defaults from filling in. A line of 240 with the rule auto is single spacing.
 */
const NO_SPACING =
  '<w:pPr><w:spacing w:before="0" w:after="0" w:line="240" w:lineRule="auto"/></w:pPr>';

/**
 * The properties of paragraphs and runs with all that the styles of their document add, so that they look alike in a
 * document with other styles.
 */
export class OwnLook {
  readonly #looks: Looks;
  readonly #styles: ReadonlyMap<string, string>;
  readonly #defaults: string;
  readonly #usual: string;
  readonly #known = new Map<string, string>();

  constructor(looks: Looks) {
    this.#looks = looks;
    const { stylesXml } = looks.source;
    const styles = childXmls(stylesXml, "w:style");
    this.#styles = new Map(styles.map(style => [ownAttribute(style, "w:styleId") ?? "", style]));
    this.#defaults = childXml(stylesXml, "w:docDefaults") ?? "";
    // A paragraph that names no style has this one. If there is none, the id stays empty and
    // `#ofStyle` returns no layers for it.
    const usual = [...looks.source.context.styles.values()].find(
      ({ isDefault, type }) => isDefault && type === "paragraph",
    );
    this.#usual = usual?.styleId ?? "";
  }

  /**
   * Layers go from weak to strong: defaults, paragraph style, character style, the run's own.
   * `merged` leaves out w:rFonts, so the font gets in through `typeChanges` alone.
   */
  run(pPr: string, rPr: string): string {
    return this.#once(`${pPr} ${rPr}`, () => {
      const { fontAscii, sizeHalfPoints } = this.#looks.effective(pPr, rPr);
      const all = [
        childXml(childXml(this.#defaults, "w:rPrDefault"), "w:rPr"),
        ...this.#ofStyle(writtenIn(pPr, "w:pStyle") ?? this.#usual, "w:rPr"),
        ...this.#ofStyle(writtenIn(rPr, "w:rStyle"), "w:rPr"),
        rPr,
      ];
      // Words from before Unicode come along in the letters of today.
      const font = fontForWords(fontAscii ?? "")?.font ?? fontAscii;
      // Half-points become points, so 40 gives 20. An unknown size stays undefined.
      const type = { font, size: sizeHalfPoints && sizeHalfPoints / 2 };
      return changed("w:rPr", merged("w:rPr", all), typeChanges(type));
    });
  }

  /** Without its list, which needs a number in the other document. */
  paragraph(pPr: string): string {
    return this.#once(pPr, () => {
      const {
        indentLeftTwips,
        indentRightTwips,
        indentFirstLineTwips = 0,
        tabStops = [],
      } = this.#looks.paragraph(pPr).format;
      const stops = tabStops.map(({ pos, val, leader }) =>
        xmlElement("w:tab", { "w:val": val, "w:leader": leader, "w:pos": pos }),
      );
      const all = [
        NO_SPACING,
        childXml(childXml(this.#defaults, "w:pPrDefault"), "w:pPr"),
        ...this.#ofStyle(writtenIn(pPr, "w:pStyle") ?? this.#usual, "w:pPr"),
        pPr,
      ];
      // `merged` has skipped the indent and the mark's run properties, so they are set here. Left
      // and right are written even when 0, or the other document's styles could indent the
      // paragraph. A first line of -360 becomes w:hanging 360.
      return changed("w:pPr", merged("w:pPr", all), {
        "w:ind": {
          "w:left": indentLeftTwips ?? 0,
          "w:right": indentRightTwips ?? 0,
          [indentFirstLineTwips < 0 ? "w:hanging" : "w:firstLine"]: Math.abs(indentFirstLineTwips),
        },
        "w:tabs": stops.length > 0 ? `<w:tabs>${stops.join("")}</w:tabs>` : null,
        "w:rPr": this.run(pPr, childXml(pPr, "w:rPr") ?? ""),
      });
    });
  }

  /** A table's properties with the lines and margins of its style. */
  table(tblPr: string): string {
    // The chain is walked from the nearest style to its farthest base, and a child goes in only
    // where none stands yet. So the table's own borders win as a whole: if it sets just the top
    // one, no other side is taken from the style.
    let result = removeChildren(tblPr, "w:tblStyle");
    for (const properties of this.#ofStyle(writtenIn(tblPr, "w:tblStyle"), "w:tblPr").reverse())
      for (const child of childXmls(properties, ["w:tblBorders", "w:tblCellMar"]))
        if (!childXml(result, nameOf(child))) result = putChild(result, child, TABLE_ORDER);
    return result;
  }

  #once(key: string, make: () => string): string {
    const known = this.#known.get(key) ?? make();
    this.#known.set(key, known);
    return known;
  }

  /** What a style and those it is based on say, the nearest last. */
  #ofStyle(id: string | undefined, name: string): string[] {
    // If A is based on B and B on C, the result is C, B, A. `met` ends the walk when styles are
    // based on each other in a circle, and an unknown id adds one empty layer and ends it too.
    const chain: string[] = [];
    const met = new Set<string>();
    for (let next = id; next && !met.has(next); ) {
      met.add(next);
      const style = this.#styles.get(next);
      chain.unshift(childXml(style, name) ?? "");
      next = style && writtenIn(style, "w:basedOn");
    }
    return chain;
  }
}

const writtenIn = (xml: string, name: string) => ownAttribute(childXml(xml, name), "w:val");

/**
 * A later child replaces an earlier one of the same name. Spacing is handed over as attributes
 * instead: after="120" on top of `NO_SPACING` leaves before at 0 and the line at 240.
 */
function merged(name: "w:pPr" | "w:rPr", all: readonly (string | undefined)[]): string {
  let result = "";
  for (const child of all.flatMap(xml => (xml ? childXmls(xml) : []))) {
    const key = nameOf(child);
    if (OWN.test(key)) continue;
    const changes: Changes = {
      [key]: ADDED.test(key) ? (tryParseXml(child)?.attributes ?? null) : child,
    };
    result = changed(name, result, changes);
  }
  return result;
}
