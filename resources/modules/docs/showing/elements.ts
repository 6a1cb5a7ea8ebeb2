/** What each node and mark of a document becomes in the page. */
import { type DOMOutputSpec, DOMSerializer, type Mark, type Node } from "prosemirror-model";
import { isWebAddress } from "../../../../main/common/allowed-url.ts";
import { ownAttribute } from "../../../../main/common/xml/patch.ts";
import { equationFieldsIn } from "../../../../main/docx/equations/eq-field.ts";
import { hasPageBreak } from "../../../../main/docx/xml/raw.ts";
import { readableTextOf } from "../../../../main/docx/xml/raw-text.ts";
import { pathOf } from "../model/schema.ts";
import type { Look } from "../model/table-look.ts";
import { texts } from "../texts.ts";
import { css, fontCss, px } from "./css.ts";
import { equationOfCode } from "./equations.ts";
import type { Looks } from "./looks.ts";
import { sectionOf } from "./section.ts";

/** Columns are shown for a section that is sure to fit on one page; a longer one runs across the page. */
const MOST_IN_COLUMNS = 3000;

/** `objects` draws what the page shows and does not edit. */
export function elementsFor(
  looks: Looks,
  objects: { element(object: { readonly xml: string }): HTMLElement },
): DOMSerializer {
  const nodes: Record<string, (node: Node) => DOMOutputSpec> = {
    // The margin is counted from the middle of the parent, so that the page is centred there and
    // not the text, even when its two margins differ. A page of 12240 twips with margins of 1440
    // gives text 624px wide that starts 312px left of the middle (6120 - 1440 = 4680 twips).
    section(node) {
      const { pageWidth, marginLeft, marginRight, columns, colSpace } = sectionOf(
        node,
        looks.source,
      );
      // The size counts ProseMirror positions, so the tokens of nested nodes add to it as well as
      // letters.
      const inColumns = columns > 1 && node.content.size < MOST_IN_COLUMNS;
      const style = css({
        width: px(pageWidth - marginLeft - marginRight),
        "margin-left": `calc(50% - ${px(pageWidth / 2 - marginLeft)})`,
        "--margin-left": px(marginLeft),
        ...(inColumns && { "column-count": columns, "column-gap": px(colSpace) }),
      });
      return ["section", { style }, 0];
    },
    // No `p`: printing parses the page anew, and would end one at the first block of a text box in it.
    paragraph({ attrs: { pPr, list } }) {
      if (list) looks.learn(list);
      const { css: style, level, format } = looks.paragraph(pPr);
      const stops = format.tabStops?.length ? JSON.stringify(format.tabStops) : null;
      // HTML has no heading below h6: deeper levels, and paragraphs without a level, become a div.
      return [
        level && level <= 6 ? `h${level}` : "div",
        { class: "p", style, "data-stops": stops },
        0,
      ];
    },
    table(node) {
      // ProseMirror wants the hole for content to be the only child of its parent, so the rows go
      // in a tbody of their own beside the columns. The colgroup must stay first, since
      // copyWithRows takes the first child of a table for its columns.
      const { style, columns = [] }: Look = node.attrs.look;
      const widths = columns.map(width => ["col", { style: css({ width }) }]);
      return ["table", { style }, ["colgroup", ...widths], ["tbody", 0]];
    },
    row(node) {
      const { style, skips }: Look = node.attrs.look;
      return ["tr", { style, "data-skips": skips || null }, 0];
    },
    // An empty string sets the hidden attribute and null leaves it out; "false" would still hide
    // the cell.
    cell(node) {
      const { style, colspan, rowspan, hidden }: Look = node.attrs.look;
      return ["td", { style, colspan, rowspan, hidden: hidden ? "" : null }, 0];
    },
    // Equations are drawn. Other blocks show their readable text, or a fixed label where they have
    // none. A deleted block keeps its class even without text, since that is asked first.
    kept: ({ attrs: { xml } }) =>
      xml.startsWith("<m:")
        ? ["div", { class: "p" }, objects.element({ xml })]
        : [
            "div",
            {
              class: xml.startsWith("<w:del")
                ? "p deleted"
                : readableTextOf(xml)
                  ? "p"
                  : "p kept unshown",
            },
            readableTextOf(xml) || texts.keptBlock,
          ],
    sign: ({ attrs: { xml, text } }) => signOf(xml, text),
    // Breaks take the same way as signs: one that ends the page goes on as "\f", any other as
    // "\n".
    object: ({ attrs }) =>
      attrs.xml.startsWith("<w:br")
        ? signOf(attrs.xml, hasPageBreak(attrs.xml) ? "\f" : "\n")
        : objects.element(attrs as { xml: string }),
    // The check boxes come first as plain characters, then the equations of the fields, each of
    // which falls back to its code if it cannot be drawn.
    marker: ({ attrs: { xml } }) => [
      "span",
      { class: "marker" },
      checkBoxIn(xml),
      ...equationFieldsIn(xml).map(equationOfCode),
    ],
  };
  const marks: Record<string, (mark: Mark) => DOMOutputSpec> = {
    run: ({ attrs }) => ["span", { class: "run", style: looks.run(attrs.rPr).css || null }, 0],
    within(mark) {
      const path = pathOf([mark]);
      // Where several wrappers carry an address, the last in the path wins.
      const { href } = path.findLast(wrapper => wrapper.href) ?? {};
      // The space after the name keeps out longer names that begin alike, such as
      // w:moveToRangeStart.
      const inserted = path.some(({ open }) => /^<w:(?:ins|moveTo)\s/.test(open))
        ? "inserted"
        : null;
      // An address that is not a web address gives a link without href, which the browser cannot
      // follow. It is still kept in data-href and shown in the title.
      return href
        ? [
            "a",
            {
              class: inserted,
              href: isWebAddress(href) ? href : null,
              "data-href": href,
              title: `${href}\n${texts.followLink}`,
            },
            0,
          ]
        : ["span", { class: inserted }, 0];
    },
  };
  return new DOMSerializer(nodes, marks);
}

/**
 * The order matters only for the control characters, which return before the font is looked at.
 */
function signOf(xml: string, text: string): DOMOutputSpec {
  if (text === "\n" || text === "\v") return ["br"];
  if (text === "\f") return ["span", { class: "page-break", "data-name": texts.pageBreak }, ["br"]];
  if (text === "\t")
    return ["span", { class: "tab-stop", "data-align": ownAttribute(xml, "w:alignment") }, text];
  // A sign that only its own font has shows in that, or as a box: a font of letters may have a blank for it.
  const font = /^[\uf000-\uf0ff]$/.test(text) && ownAttribute(xml, "w:font");
  return ["span", font ? { style: css(fontCss(font)) } : {}, text];
}

function checkBoxIn(xml: string): string {
  const boxes = xml.match(/<w:checkBox>.*?<\/w:checkBox>/gs) ?? [];
  // A bare tag counts as on. The second test lets an explicit "0" or "false" in w:checked win over
  // the default: a default of "1" with w:checked "0" gives ☐.
  const isChecked = (box: string) =>
    /<w:(?:checked|default)(?: w:val="(?:1|true|on)")?\s*\/>/.test(box) &&
    !/<w:checked w:val="(?:0|false)"/.test(box);
  return boxes.map(box => (isChecked(box) ? "☒" : "☐")).join("");
}
