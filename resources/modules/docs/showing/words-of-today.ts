/**
 * Words that were typed with the letters of today into a text whose font is from before Unicode. That font, or what stands
 * in its place, would draw other letters for them: "Bình" as "Bỡnh".
 */
import type { Node } from "prosemirror-model";
import { Plugin } from "prosemirror-state";
import { Decoration, DecorationSet } from "prosemirror-view";
import { fontForWords, wordsOfToday } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { rPrOf } from "../model/schema.ts";
import { css, fontCss } from "./css.ts";
import type { Looks } from "./looks.ts";

interface Word {
  readonly from: number;
  readonly to: number;
  /** One of today that looks like its own. */
  readonly font: string;
}

/** Those of a paragraph, counted from the start of its content. */
export function wordsOfTodayIn(paragraph: Node, looks: Looks): Word[] {
  const found: Word[] = [];
  paragraph.forEach(({ text = "", marks }, offset) => {
    const family = looks.letterFont(paragraph.attrs.pPr, rPrOf(marks));
    const { font } = fontForWords(family) ?? {};
    if (!font) return;
    for (const { from, to } of wordsOfToday(text, family))
      found.push({ from: offset + from, to: offset + to, font });
  });
  return found;
}

/** Draws them with fonts of today. */
export function showingWordsOfToday(looks: Looks): Plugin[] {
  if (!looks.source.context.oldFonts.values().some(isWrittenFor => isWrittenFor)) return [];
  const known = new WeakMap<Node, Word[]>();
  const drawn = new WeakMap<Node, DecorationSet>();
  const draw = (doc: Node) => {
    const words: Decoration[] = [];
    doc.descendants((node, pos) => {
      if (!node.isTextblock) return true;
      for (const { from, to, font } of known.getOrInsertComputed(node, () =>
        wordsOfTodayIn(node, looks),
      ))
        words.push(Decoration.inline(pos + 1 + from, pos + 1 + to, { style: css(fontCss(font)) }));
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
