/** Contents in plain text, for the fields and cells that hold nothing else. */
import { linearEquation, withLinearEquations } from "../../../../main/common/equations/linear.ts";
import { labelOf, usualBullet } from "../../../../main/common/lists/labels.ts";
import { toldPieces } from "../../../../main/common/told/pieces.ts";
import { tryParseXml } from "../../../../main/common/xml/tree.ts";
import { type Block, begins, isSaid, type List, type Paragraph, type Piece } from "./content.ts";

const equationOf = (omml: string) => tryParseXml(`<m:oMath xmlns:m="m">${omml}</m:oMath>`);

/** An equation as people type it in a line of text, between what stands there. */
export function equationText(omml: string, before: string, behind: string): string {
  const equation = equationOf(omml);
  return equation ? linearEquation(equation, before, behind) : "";
}

/** The pieces of a line, of which the equations know how they read there. */
export function withEquationTexts(line: readonly Piece[]): Piece[] {
  const found = line.map(piece => piece.kind === "equation" && equationOf(piece.omml));
  if (!found.some(Boolean)) return [...line];
  const { equations } = withLinearEquations(placeOf =>
    toldPieces(
      line.map((piece, i) => ({
        text: found[i] ? placeOf(found[i]) : textOf(piece),
        height: piece.look.height,
      })),
    ),
  );
  const texts = new Map(equations.map(({ equation, words }) => [equation, words]));
  return line.map((piece, i) =>
    piece.kind === "equation" && found[i] ? { ...piece, text: texts.get(found[i]) } : piece,
  );
}

/** What a piece reads as. A picture that has no words shows as none. */
export function textOf(piece: Piece): string {
  if (piece.kind === "text" || piece.kind === "equation") return piece.text ?? "";
  return piece.kind === "picture" ? piece.alt : "";
}

/** A paragraph's words, raised and lowered ones as such: 10⁸ is not 108. */
export const lineOf = ({ pieces }: Paragraph): string =>
  toldPieces(pieces.map(piece => ({ text: textOf(piece), height: piece.look.height })));

/** An item of a list: its number, and how its program shows that. */
export interface Item {
  readonly number: number;
  readonly label: string;
}

export function itemsIn(blocks: readonly Block[]): Map<Paragraph, Item> {
  const items = new Map<Paragraph, Item>();
  const counts = new Map<List, number>();
  for (const block of blocks) {
    if (block.kind !== "paragraph" || !block.list || block.goesOn) continue;
    const { list } = block;
    const number = counts.get(list) ?? list.start;
    counts.set(list, number + 1);
    const { isOrdered, letters, sign, level } = list;
    const label = isOrdered ? labelOf(number, letters, sign) : (sign ?? usualBullet(level));
    items.set(block, { number, label });
  }
  return items;
}

/** The words of an item behind its label, where no list says that. */
export function labelled({ label }: Item, pieces: readonly Piece[]): readonly Piece[] {
  const isAlone = !pieces.some(isSaid);
  const text = isAlone ? label : `${label} `;
  const first: Piece = { kind: "text", text, look: {}, isLabel: true };
  return isAlone ? [first] : [first, ...pieces];
}

/** Contents in which the labels of some items are text. Those behind them keep their numbers. */
export function withLabels<Content extends Block>(
  blocks: readonly Content[],
  isText: (item: Paragraph) => boolean,
): Content[] {
  const items = itemsIn(blocks);
  const rest = new Map<List, List>();
  return blocks.map(block => {
    const item = block.kind === "paragraph" ? items.get(block) : undefined;
    if (block.kind === "table" || !item || !block.list) return block;
    const { list } = block;
    if (!isText(block)) return { ...block, list: rest.get(list) ?? list };
    if (list.isOrdered) rest.set(list, { ...list, start: item.number + 1 });
    return { ...block, list: null, pieces: labelled(item, block.pieces) };
  });
}

/** A line for each paragraph, and for each row of a table one with tabs between its cells. */
export function linesOf(blocks: readonly Block[]): string[] {
  const items = itemsIn(blocks);
  return blocks.flatMap(block => {
    if (block.kind === "table")
      return block.rows.map((places, row) =>
        places
          .map((place, column) =>
            begins(place, row, column) ? linesOf(place?.cell.blocks ?? []).join(" ") : "",
          )
          .join("\t"),
      );
    return [items.get(block)?.label, lineOf(block)].filter(Boolean).join(" ");
  });
}
