/** Contents in plain text, for the fields and cells that hold nothing else. */
import { linearEquation, withLinearEquations } from "../../../../main/common/equations/linear.ts";
import { labelOf, usualBullet } from "../../../../main/common/lists/labels.ts";
import { toldPieces } from "../../../../main/common/told/pieces.ts";
import { tryParseXml } from "../../../../main/common/xml/tree.ts";
import { type Block, begins, isSaid, type Paragraph, type Piece } from "./content.ts";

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

/** The number or sign that an item of a list shows. */
export function labelIn({ list, number }: Paragraph): string | undefined {
  if (!list || number === undefined) return undefined;
  const { isOrdered, letters, sign, level } = list;
  return isOrdered ? labelOf(number, letters, sign) : (sign ?? usualBullet(level));
}

/** An item with its label as text, for places that cannot show it; any other paragraph as it is. */
export function withLabel(paragraph: Paragraph): Paragraph {
  const label = labelIn(paragraph);
  if (!label) return paragraph;
  const words = paragraph.pieces.some(isSaid) ? paragraph.pieces : [];
  const text = words.length > 0 ? `${label} ` : label;
  const pieces: Piece[] = [{ kind: "text", text, look: {} }, ...words];
  return { ...paragraph, list: null, number: undefined, pieces };
}

/** A line for each paragraph, and for each row of a table one with tabs between its cells. */
export const linesOf = (blocks: readonly Block[]): string[] =>
  blocks.flatMap(block =>
    block.kind === "paragraph"
      ? lineOf(withLabel(block))
      : block.rows.map((places, row) =>
          places
            .map((place, column) =>
              begins(place, row, column) ? linesOf(place?.cell.blocks ?? []).join(" ") : "",
            )
            .join("\t"),
        ),
  );
