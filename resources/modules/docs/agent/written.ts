/**
 * Text that the model writes as it has read it: raised letters are raised, words between tildes struck out, and
 * equations are equations.
 */
import type { Mark, Node } from "prosemirror-model";
import { LatexError } from "../../../../main/common/equations/read-latex.ts";
import { piecesIn } from "../../../../main/common/told/pieces.ts";
import { changedRun, typeChanges } from "../editing/format.ts";
import { equationNode } from "../editing/insert.ts";
import { inlineOf, rPrOf } from "../model/schema.ts";

/** Whether a text says how high some of its letters stand, or that they are struck out. */
export const hasLooks = (told: string): boolean =>
  piecesIn(told).some(({ height, struck }) => height || struck);

const EQUATION = /⟦equation: ([^⟧]*)⟧/g;

/** HTML in which equations may stand as they were told. */
export const withEquations = (html: string): string =>
  html.replace(
    EQUATION,
    (_, latex: string) => `<span data-latex="${latex.replaceAll('"', "&quot;")}"></span>`,
  );

/** Such a text as nodes. All else about its looks comes from the marks. */
export const inlineOfTold = (told: string, set: readonly Mark[]): Node[] =>
  // Every other part is an equation.
  told.split(EQUATION).flatMap((part, i) => (i % 2 === 1 ? equation : words)(part, set));

/** What cannot be read as one stays as it is written. */
function equation(latex: string, set: readonly Mark[]): Node[] {
  try {
    return [equationNode(latex).mark(set)];
  } catch (error) {
    if (error instanceof LatexError) return inlineOf(latex, set);
    throw error;
  }
}

function words(told: string, set: readonly Mark[]): Node[] {
  const rPr = rPrOf(set);
  return piecesIn(told).flatMap(({ text, height, struck }) => {
    const look = typeChanges({
      height: height ?? (rPr.includes("<w:vertAlign") ? "baseline" : undefined),
      strike: struck || (rPr.includes("<w:strike") ? false : undefined),
    });
    const isAsBefore = Object.values(look).every(change => change === undefined);
    return inlineOf(text, isAsBefore ? set : changedRun(set, look).addToSet(set));
  });
}
