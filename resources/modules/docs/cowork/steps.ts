import { Fragment, type Node, Slice } from "prosemirror-model";
import { ReplaceStep, Transform } from "prosemirror-transform";
import { commonPlaces } from "../../../../main/common/differences.ts";
import { WORDS } from "./letters.ts";
import { lookOf, originsIn, propertiesOf } from "./wording.ts";

/**
 * The steps that make another text of one. They leave alone what the two share, down to the words of a paragraph: what
 * somebody else types there meanwhile stays.
 */
export function stepsTo(wanted: Node, doc: Node): Transform {
  const text = new Transform(doc);
  changeContent(text, 0, doc, wanted);
  return text;
}

/** From the end on, so that the places before stay as they are. `start` is where the content begins. */
function changeContent(text: Transform, start: number, doc: Node, wanted: Node): void {
  const [before, after] = [piecesOf(doc), piecesOf(wanted)];
  const pairs = doc.isTextblock
    ? commonPlaces(before.length, after.length, (i, j) => isSame(before[i], after[j]))
    : Array.from(originsIn(before, after))
        .filter(([, { isMoved }]) => !isMoved)
        .map(([j, { place }]): [number, number] => [place, j])
        .sort(([i], [j]) => i - j);
  let [endI, endJ, end] = [before.length, after.length, start + doc.content.size];
  for (const [i, j] of [[-1, -1] as const, ...pairs].reverse()) {
    const from = end - sizeOf(before.slice(i + 1, endI));
    const slice = new Slice(Fragment.from(after.slice(j + 1, endJ)), 0, 0);
    if (from < end || slice.size > 0) text.step(new ReplaceStep(from, end, slice));
    const [one, other] = [before[i], after[j]];
    if (!one || !other) return;
    end = from - one.nodeSize;
    if (!one.isInline && one !== other) changeBlock(text, end, one, other);
    [endI, endJ] = [i, j];
  }
}

function changeBlock(text: Transform, pos: number, block: Node, wanted: Node): void {
  changeContent(text, pos + 1, block, wanted);
  const [before] = propertiesOf(block);
  const [after] = propertiesOf(wanted);
  if (before?.[1] === after?.[1]) return;
  for (const [name, value] of propertiesOf(wanted)) text.setNodeAttribute(pos, name, value);
}

/** The blocks in a block; of a paragraph its words, blanks and objects. */
const piecesOf = (node: Node): readonly Node[] =>
  node.children.flatMap(child => {
    if (!child.text) return [child];
    let end = 0;
    return Array.from(child.text.matchAll(WORDS), ([word]) => {
      end += word.length;
      return child.cut(end - word.length, end);
    });
  });

const isSame = (one: Node | undefined, other: Node | undefined) =>
  one === other || (one && other && lookOf(one) === lookOf(other)) === true;

const sizeOf = (pieces: readonly Node[]) => pieces.reduce((sum, { nodeSize }) => sum + nodeSize, 0);
