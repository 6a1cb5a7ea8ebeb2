/** How a field is drawn. The format marks its words; all else is the file's own, and stays. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { attempt } from "../../common/attempt.ts";
import {
  decodedStream,
  dictAt,
  nameOf,
  numbersAt,
  type PDFDict,
  PDFHexString,
  PDFNumber,
  type PDFObject,
  PDFStream,
  PDFString,
} from "../../common/pdf/index.ts";
import {
  after,
  boundsOf,
  boxThrough,
  inverse,
  type Matrix,
  normalAngle,
  textInsertAxes,
} from "../geometry.ts";
import { matrixOf } from "./annotations.ts";
import { borderDepth, frameOf, hasFrame } from "./frames.ts";
import { type Operation, operationsOf } from "./operations.ts";
import { drawnWords, type Words } from "./words.ts";

/** A drawing without its words: what comes before them, and after them. */
interface Surroundings {
  readonly before: readonly string[];
  readonly after: readonly string[];
  /** From the space in which the words stand into that of the drawing. */
  readonly space: Matrix;
}

interface Look extends Surroundings {
  readonly box: PdfRect;
  /** From the drawing's space into that of its box. */
  readonly matrix: Matrix;
  readonly resources?: PDFDict | undefined;
}

const unmoved: Matrix = [1, 0, 0, 1, 0, 0];

/**
 * The field's drawing with these words. When readers draw all fields of the form themselves, it has the ground and the
 * border that they give it.
 */
export function lookWith(field: PDFDict, words: Words, isLeftToReaders: boolean): PDFObject {
  const { context } = field;
  const own = isLeftToReaders && hasFrame(field) ? undefined : ownLook(field, words);
  const look = own ?? newLook(field, words);
  const [x0, y0, x1, y1] = boxThrough(inverse(look.space), look.box);
  const [a, b] = after(look.matrix, look.space);
  const drawnTurn = Math.round((2 * Math.atan2(b, a)) / Math.PI) * 90;
  const turn = normalAngle(turnOf(field) - drawnTurn);
  const [x, y] = [turn === 90 || turn === 180 ? x1 : x0, turn > 90 ? y1 : y0];
  const [width, height] = turn % 180 ? [y1 - y0, x1 - x0] : [x1 - x0, y1 - y0];
  const place: Matrix = [...textInsertAxes(turn), x, y];

  const fonts = fontsOf([...look.before, ...look.after], look.resources) ?? context.obj({});
  let name = `F${words.font.ref.objectNumber}`;
  while (fonts.has(nameOf(name))) name += "x";
  fonts.set(nameOf(name), words.font.ref);
  const room = { width, height, border: borderDepth(field), place };
  const content = [...look.before, drawnWords(words, name, room), ...look.after].join("\n");
  const Resources = look.resources?.clone() ?? context.obj({});
  Resources.set(nameOf("Font"), fonts);
  const entries = { Type: "XObject", Subtype: "Form", BBox: look.box, Matrix: look.matrix };
  return context.register(
    context.stream(Buffer.from(content, "latin1"), { ...entries, Resources }),
  );
}

/** Whether the field's own drawing has these words already, and the ground or border that readers would give it. */
export function isDrawnAs(field: PDFDict, text: string): boolean {
  const look = dictAt(field, "AP")?.lookup(nameOf("N"));
  const content =
    look instanceof PDFStream && attempt(() => decodedStream(look).toString("latin1"));
  if (typeof content !== "string") return false;
  const operations = operationsOf(content);
  const shown = operations.filter(({ name }) => /^(?:T[Jj]|['"])$/.test(name));
  const words = shown.flatMap(({ operands }) => operands.map(wordsOf)).join("");
  const { before, after } = withoutWords(content, operations);
  const isFramed = [...before, ...after].some(one => /(?:^|\s)(?:[SsFfBb]\*?|Do)$/.test(one));
  const lettersOf = (all: string) => all.replace(/\s/g, "");
  return lettersOf(words) === lettersOf(text) && (isFramed || !hasFrame(field));
}

/** What an operand says in a font with the usual codes; nothing where it is no text. */
function wordsOf(operand: string): string {
  const inner = operand.slice(1, -1);
  if (operand.startsWith("(")) return PDFString.of(inner).decodeText();
  return operand.startsWith("<") ? PDFHexString.of(inner).decodeText() : "";
}

/** How far it is turned counter-clockwise, in degrees. */
function turnOf(field: PDFDict): number {
  const turn = dictAt(field, "MK")?.lookup(nameOf("R"));
  return turn instanceof PDFNumber ? normalAngle(90 * Math.round(turn.asNumber() / 90)) : 0;
}

function newLook(field: PDFDict, { set }: Words): Look {
  const [x0, y0, x1, y1] = boundsOf(numbersAt(field, "Rect"));
  const turn = turnOf(field);
  const [width, height] = turn % 180 ? [y1 - y0, x1 - x0] : [x1 - x0, y1 - y0];
  return {
    before: frameOf(field, width, height, typeof set === "object" ? set.cells : 1),
    after: [],
    space: unmoved,
    box: [0, 0, width, height],
    matrix: [...textInsertAxes(turn), 0, 0],
  };
}

/** Undefined for a field without a drawing, or with one that cannot be read. */
function ownLook(field: PDFDict, { list }: Words): Look | undefined {
  const look = dictAt(field, "AP")?.lookup(nameOf("N"));
  if (!(look instanceof PDFStream)) return undefined;
  const box = boundsOf(numbersAt(look.dict, "BBox"));
  const content = attempt(() => decodedStream(look).toString("latin1"));
  if (content === undefined || !(box[2] > box[0] && box[3] > box[1])) return undefined;
  const operations = operationsOf(content);
  return {
    ...withoutWords(content, list ? withoutGrounds(operations, box) : operations),
    box,
    matrix: matrixOf(look),
    resources: dictAt(look.dict, "Resources"),
  };
}

/** Where a program has not marked the words, they are all the text there is. */
function withoutWords(content: string, operations: readonly Operation[]): Surroundings {
  const isMarked = operations.some(beginsWords);
  const before: string[] = [];
  const rest: string[] = [];
  let [kept, depth, space] = [before, 0, unmoved];
  const outer: Matrix[] = [];
  for (const operation of operations) {
    const { name, operands, start, end } = operation;
    const wasInside = depth > 0;
    if (!isMarked) depth = name === "BT" ? 1 : name === "ET" ? 0 : depth;
    else if (beginsWords(operation) || (depth && /^B(?:MC|DC)$/.test(name))) depth++;
    else if (depth && name === "EMC") depth--;
    if (isMarked && depth) kept = rest;
    if (kept === before) {
      if (name === "q") outer.push(space);
      if (name === "Q") space = outer.pop() ?? space;
      if (name === "cm") space = after(space, operands.map(Number) as Matrix);
    }
    // What is saved among the words may be restored after them.
    if (name === "Q" && kept.at(-1) === "q") kept.pop();
    else if (/^q$/i.test(name) || !(wasInside || depth)) kept.push(content.slice(start, end));
  }
  if (isMarked) return { before, after: rest, space };
  const open = outer.map(() => "Q");
  return { before: before.length ? ["q", ...before, ...open, "Q"] : [], after: [], space: unmoved };
}

const beginsWords = ({ name, operands }: Operation) =>
  /^B(?:MC|DC)$/.test(name) && operands[0] === "/Tx";

/** Without the grounds of chosen lines: they are as wide as the list, and lower. */
function withoutGrounds(operations: readonly Operation[], box: PdfRect): Operation[] {
  const [width, height] = [box[2] - box[0], box[3] - box[1]];
  const isGround = ({ name, operands }: Operation, index: number) => {
    const [, , across = 0, up = 0] = operands.map(Number);
    const fill = operations.slice(index).find(one => one.name !== "re")?.name ?? "";
    const isLine = Math.abs(across) > 0.8 * width && Math.abs(up) < 0.8 * height;
    return name === "re" && isLine && /^[fF]\*?$/.test(fill);
  };
  return operations.filter((operation, index) => !isGround(operation, index));
}

function fontsOf(content: readonly string[], resources: PDFDict | undefined): PDFDict | undefined {
  const fonts = dictAt(resources, "Font")?.clone();
  const used = new Set(content.map(operation => operation.split(/\s/, 1)[0]));
  for (const name of fonts?.keys() ?? []) if (!used.has(String(name))) fonts?.delete(name);
  return fonts;
}
