/** Changes of how the selected text looks. Each adds its steps to a transaction. */
import type { Mark, Node, ResolvedPos } from "prosemirror-model";
import type { EditorState, Selection, Transaction } from "prosemirror-state";
import { isSymbolFont } from "../../../../main/common/fonts/symbol-font.ts";
import { fontForWords } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { childXml, removeChildren, xmlElement } from "../../../../main/common/xml/patch.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { looksLikeHint } from "../model/controls.ts";
import { type Changes, changed } from "../model/properties.ts";
import { linkOf, marks, nodes, rPrOf } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import { type Range, selectedRanges } from "./cells.ts";

export type Alignment = "left" | "center" | "right" | "justify";
export type Toggle = "bold" | "italic" | "underline";

export const linkLook: Changes = {
  "w:color": '<w:color w:val="0563C1"/>',
  "w:u": { "w:val": "single" },
};
export const noLinkLook: Changes = { "w:color": null, "w:u": null, "w:rStyle": null };

/** The mark of the run among some marks, with its properties changed. */
export const changedRun = (set: readonly Mark[], changes: Changes): Mark =>
  marks.run.create({
    ...marks.run.isInSet(set)?.attrs,
    rPr: changed("w:rPr", rPrOf(set), changes),
  });

/** The properties of a paragraph's own mark, which are those of what is typed into it while it is empty. */
export const markPropertiesOf = (paragraph: Node): string =>
  removeChildren(childXml(paragraph.attrs.pPr, "w:rPr") ?? "", [
    "w:ins",
    "w:del",
    "w:moveFrom",
    "w:moveTo",
    "w:rPrChange",
  ]);

const isOfSigns = (rPr: string) => isSymbolFont(attributeIn(rPr, "w:rFonts", "w:ascii"));

/** Whether a run stands in a font that shows signs in place of letters. */
export const showsSigns = (set: readonly Mark[]): boolean => isOfSigns(rPrOf(set));

/** What names an answer or a question, such as "A." or "Câu 1:", and stands out only for itself. */
const LABEL = /^\s*(?:\S+\s+){0,2}(?:\S{0,3}[.)]|\S*:)\s*$/;
const noLabelLook: Changes = {
  ...noLinkLook,
  "w:b": null,
  "w:bCs": null,
  "w:i": null,
  "w:iCs": null,
  "w:highlight": null,
};

/** The nearest words before a place in its paragraph, or else the first behind it. */
function wordsBy($at: ResolvedPos): Node | undefined {
  const { content } = $at.parent.content;
  const isWords = (node: Node) => node.isText && !showsSigns(node.marks);
  return content.slice(0, $at.index()).findLast(isWords) ?? content.find(isWords);
}

/**
 * The marks for words at a place, from those of what stands there. In a sign's own font they would be read as Greek: they
 * take that of the words around, and beside an object all their look: a note's number is small and raised.
 */
export function marksForWords(set: readonly Mark[], $at: ResolvedPos): readonly Mark[] {
  const words = wordsBy($at);
  if (marks.run.isInSet(set)?.attrs.ofObject) {
    const run = words
      ? changedRun(words.marks, {
          "w:vertAlign": null,
          ...(linkOf(words.marks) && noLinkLook),
          ...(LABEL.test(words.text ?? "") && noLabelLook),
        })
      : marks.run.create({ rPr: markPropertiesOf($at.parent) });
    return run.addToSet(set);
  }
  if (!showsSigns(set)) return set;
  const around = words ? rPrOf(words.marks) : markPropertiesOf($at.parent);
  const font = isOfSigns(around) ? undefined : childXml(around, "w:rFonts");
  return changedRun(set, { "w:rFonts": font ?? null }).addToSet(set);
}

/** The marks for what is written beside a hint or in its place, from those of that: it never looks like one. */
export const marksBesideHint = (set: readonly Mark[], { source }: Looks): readonly Mark[] =>
  looksLikeHint(rPrOf(set), source) ? changedRun(set, { "w:rStyle": null }).addToSet(set) : set;

/**
 * The marks for new words in a paragraph, from those of the words there, which may be a hint. A font from before Unicode
 * would show them as others, here or in another program: it gives way to one like it.
 */
export function marksForLetters(
  around: readonly Mark[],
  { pPr, list }: Node["attrs"],
  looks: Looks,
): readonly Mark[] {
  const set = marksBesideHint(around, looks);
  if (list) looks.learn(list);
  const like = fontForWords(looks.effective(pPr ?? "", rPrOf(set)).fontAscii ?? "");
  if (!like) return set;
  const changes = { ...typeChanges({ font: like.font }), ...(like.caps && { "w:caps": {} }) };
  return changedRun(set, changes).addToSet(set);
}

/** The marks of what would be typed now, also over what is selected. */
export const marksAt = (state: Pick<EditorState, "selection" | "storedMarks">): readonly Mark[] =>
  marksForWords(marksHere(state), state.selection.$from);

/** Those of the caret, or of the first thing selected. A link's look ends with the link. */
function marksHere({
  selection: { $from, empty },
  storedMarks,
}: Pick<EditorState, "selection" | "storedMarks">): readonly Mark[] {
  const set = storedMarks ?? (empty ? undefined : $from.nodeAfter?.marks) ?? $from.marks();
  const hasLeftLink = !linkOf(set) && linkOf(($from.nodeBefore ?? $from.nodeAfter)?.marks ?? []);
  if (hasLeftLink && empty && !storedMarks) return changedRun(set, noLinkLook).addToSet(set);
  if (marks.run.isInSet(set) || !$from.parent.isTextblock) return set;
  return marks.run.create({ rPr: markPropertiesOf($from.parent) }).addToSet(set);
}

/** What stays of the look that deleted words have left, where these began with a link; nothing where they did not. */
export function marksLeftBy(
  { $from, empty }: Selection,
  set: readonly Mark[],
): readonly Mark[] | undefined {
  const wasLink = !empty && linkOf($from.nodeAfter?.marks ?? []) && !linkOf(set);
  return wasLink ? changedRun(set, noLinkLook).addToSet(set) : undefined;
}

/** Of what the selected text has several: to choose the first of them must be a choice, too. */
function mixedIn(selection: Selection, looks: Looks) {
  const [fonts, sizes, levels] = [new Set(), new Set(), new Set()];
  const seen = new Set<string>();
  const note = (node: Node, _: number, parent: Node | null) => {
    if (node.type === nodes.paragraph) levels.add(looks.paragraph(node.attrs.pPr).level);
    const isEquation = node.attrs.xml?.startsWith("<m:");
    if (!parent || (!node.isText && !isEquation)) return;
    const [pPr, rPr] = [parent.attrs.pPr, rPrOf(node.marks)];
    const key = node.type.name + pPr + rPr;
    if (seen.has(key)) return;
    seen.add(key);
    const { fontAscii, sizeHalfPoints } = looks.effective(pPr, rPr);
    if (!isEquation) fonts.add(fontAscii);
    sizes.add(sizeHalfPoints);
  };
  for (const { from, to } of selectedRanges(selection))
    selection.$from.doc.nodesBetween(from, to, note);
  return { font: fonts.size > 1, size: sizes.size > 1, level: levels.size > 1 };
}

/** How the text at the selection's start looks. */
export function lookAt(state: Pick<EditorState, "selection" | "storedMarks">, looks: Looks) {
  const { $from } = state.selection;
  const pPr: string = $from.parent.attrs.pPr ?? "";
  const { selection } = state;
  // Those that are stored over a selection are for what will take its place.
  const set = selection.empty ? marksAt(state) : marksHere({ selection, storedMarks: null });
  const rPr = rPrOf(set);
  const isCellBold =
    $from.depth > 2 && $from.node(-1).attrs.look?.style?.includes("font-weight") === true;
  return {
    ...(isCellBold && { bold: true }),
    ...looks.effective(pPr, rPr),
    paragraph: looks.paragraph(pPr),
    mixed: mixedIn(state.selection, looks),
  };
}

export function formatRuns(tr: Transaction, changes: Changes, range?: Range): Transaction {
  const ranges = range ? [range] : selectedRanges(tr.selection);
  const typed = marksAt(tr);
  // In another font a sign would be read as something else.
  const ofSigns = { ...changes, "w:rFonts": undefined };
  const format = ({ from, to }: Range) =>
    tr.doc.nodesBetween(from, to, (node, pos) => {
      const [start, end] = [Math.max(from, pos), Math.min(to, pos + node.nodeSize)];
      const isSign = node.type === nodes.sign && showsSigns(node.marks);
      if (node.isInline && start < end)
        tr.addMark(start, end, changedRun(node.marks, isSign ? ofSigns : changes));
      // The label of a list item, and the height of an empty line, follow the paragraph's mark.
      const isCovered = node.isTextblock && from <= pos + 1 && to >= pos + node.nodeSize - 1;
      if (isCovered)
        tr.setNodeAttribute(
          pos,
          "pPr",
          changed("w:pPr", node.attrs.pPr, {
            "w:rPr": changed("w:rPr", childXml(node.attrs.pPr, "w:rPr") ?? "", changes),
          }),
        );
    });
  ranges.forEach(format);
  const isCaret = ranges.every(({ from, to }) => from === to);
  return isCaret ? tr.setStoredMarks(changedRun(typed, changes).addToSet(typed)) : tr;
}

export function formatParagraphs(
  tr: Transaction,
  changes: Changes | ((paragraph: Node) => Changes),
  range?: Range,
): Transaction {
  const { storedMarks } = tr;
  const format = ({ from, to }: Range) =>
    tr.doc.nodesBetween(from, to, (node, pos) => {
      // A selection that ends at the start of a paragraph has not reached it.
      if (node.type !== nodes.paragraph || (from < pos && to === pos + 1)) return true;
      const pPr = changed(
        "w:pPr",
        node.attrs.pPr,
        typeof changes === "function" ? changes(node) : changes,
      );
      if (pPr !== node.attrs.pPr) tr.setNodeAttribute(pos, "pPr", pPr);
      return false;
    });
  (range ? [range] : selectedRanges(tr.selection)).forEach(format);
  return tr.setStoredMarks(storedMarks);
}

/** "Off" is written out, since a style may say "on". */
export function toggleChanges(name: Toggle, on: boolean): Changes {
  if (name === "underline") return { "w:u": { "w:val": on ? "single" : "none" } };
  const value = { "w:val": on ? null : "0" };
  return name === "bold" ? { "w:b": value, "w:bCs": value } : { "w:i": value, "w:iCs": value };
}

export interface Type extends Partial<Record<Toggle | "strike", boolean>> {
  readonly font?: string;
  /** In points. */
  readonly size?: number;
  /** As "#rrggbb". */
  readonly colour?: string | undefined;
  readonly height?: "baseline" | "superscript" | "subscript" | undefined;
}

export function typeChanges({ font, size, colour, height, strike, ...toggles }: Type): Changes {
  const halfPoints = size === undefined ? undefined : { "w:val": size * 2 };
  const noTheme = { "w:asciiTheme": null, "w:hAnsiTheme": null, "w:cstheme": null };
  return Object.assign(
    {
      "w:rFonts": font ? { "w:ascii": font, "w:hAnsi": font, "w:cs": font, ...noTheme } : undefined,
      "w:sz": halfPoints,
      "w:szCs": halfPoints,
      "w:color": colour && `<w:color w:val="${colour.replace(/[^\da-f]/gi, "").toUpperCase()}"/>`,
      "w:vertAlign": height && { "w:val": height },
      "w:strike": strike === undefined ? undefined : { "w:val": strike ? null : "0" },
    },
    ...(["bold", "italic", "underline"] as const).map(
      name => toggles[name] !== undefined && toggleChanges(name, toggles[name]),
    ),
  );
}

/** In a paragraph that runs from the right, the file's "left" is the right. */
export function alignmentChanges(align: Alignment): (paragraph: Node) => Changes {
  const written = { left: "left", center: "center", right: "right", justify: "both" };
  const mirrored = { ...written, left: "right", right: "left" };
  return ({ attrs }) => ({
    "w:jc": { "w:val": (/<w:bidi\s*\/>/.test(attrs.pPr) ? mirrored : written)[align] },
  });
}

export const listChanges = (numId: string, level: number): Changes => ({
  "w:numPr": `<w:numPr><w:ilvl w:val="${level}"/>${xmlElement("w:numId", { "w:val": numId })}</w:numPr>`,
});
