/**
 * Texts in fonts from before Unicode that are not written as most others in the same font are. In an old paper names were
 * typed with the letters of today, and the font would draw "Bình" as "Bỡnh"; or a class list still has its old headings.
 */
import type { Node } from "prosemirror-model";
import { Plugin } from "prosemirror-state";
import { Decoration, DecorationSet } from "prosemirror-view";
import { fontForWords, wordsOfToday } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { loadOldFont, namesOf } from "../../common/old-fonts.ts";
import { rPrOf } from "../model/schema.ts";
import { css } from "./css.ts";
import type { Looks } from "./looks.ts";

interface Words {
  readonly from: number;
  readonly to: number;
  /** By which they are to be drawn. */
  readonly font: string;
}

/** Those of a paragraph, counted from the start of its content. */
export function otherLettersIn(paragraph: Node, looks: Looks): Words[] {
  const { oldFonts } = looks.source.context;
  const found: Words[] = [];
  paragraph.forEach(({ text, marks, nodeSize }, offset) => {
    const [pPr, rPr] = [paragraph.attrs.pPr, rPrOf(marks)];
    const family = text ? looks.letterFont(pPr, rPr, text) : "";
    const { font } = fontForWords(family) ?? {};
    if (!text || !font) return;
    if (oldFonts.get(family) === false)
      found.push({ from: offset, to: offset + nodeSize, font: family });
    else
      for (const { from, to } of wordsOfToday(text, family))
        found.push({ from: offset + from, to: offset + to, font });
  });
  return found;
}

/** Draws each with the font that has its letters. */
export function showingOtherLetters(looks: Looks): Plugin[] {
  if (looks.source.context.oldFonts.size === 0) return [];
  const known = new WeakMap<Node, Words[]>();
  const drawn = new WeakMap<Node, DecorationSet>();
  const draw = (doc: Node) => {
    const words: Decoration[] = [];
    doc.descendants((node, pos) => {
      if (!node.isTextblock) return true;
      for (const { from, to, font } of known.getOrInsertComputed(node, () =>
        otherLettersIn(node, looks),
      )) {
        if (fontForWords(font)) void loadOldFont(font);
        const style = css({ "font-family": `${namesOf(font)},"Liberation Serif",serif` });
        words.push(Decoration.inline(pos + 1 + from, pos + 1 + to, { style }));
      }
      return false;
    });
    return DecorationSet.create(doc, words);
  };
  return [
    new Plugin({
      props: { decorations: ({ doc }) => drawn.getOrInsertComputed(doc, () => draw(doc)) },
    }),
  ];
}
