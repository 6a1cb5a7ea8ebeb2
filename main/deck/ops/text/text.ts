/** Ops that change what an element says and how its text is formatted. */
import { z } from "zod";
import { storedParagraphs } from "../../told/index.ts";
import {
  holdsEquation,
  holdsShape,
  materializeSlide,
  setElementFont,
  setElementParagraphFormat,
  setElementText,
  storedXml,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { type EditOp, refuse } from "../engine/contract.ts";
import { bullet } from "../engine/paragraph-values.ts";
import { childNotLocated, type PlaceTarget, resolveOpPlace } from "../engine/targets.ts";
import * as values from "../engine/values.ts";

/**
 * Destructured for the short names used throughout; the other checks are reached through `values`.
 */
const { checked, optional, color } = values;
const yesOrNo = optional(z.boolean());

/**
 * Shared by the runs of setText and by setFont. The size is missing because the two name it
 * differently, fontSize and fontSizePt.
 */
const characterFields = {
  bold: yesOrNo,
  italic: yesOrNo,
  underline: yesOrNo,
  strike: yesOrNo,
  fontFamily: optional(z.string()),
  color: optional(color),
};

/**
 * For the bullet, "none" and "number" pass as they are, any other word such as "disc" becomes
 * "char", and "" counts as not set. An empty bulletChar is dropped in the same way.
 */
const paragraphFields = {
  align: optional(values.align),
  bullet: optional(
    z
      .string()
      .transform(kind => (kind === "none" || kind === "number" ? kind : kind ? "char" : undefined)),
  ),
  bulletChar: optional(values.typedText.transform(char => char || undefined)),
  bulletHangEmu: optional(values.whole(0, 51_206_400)),
  bulletSpec: optional(bullet),
  lineSpacingPct: optional(values.spacingPercent),
  spaceBeforePt: optional(values.spacingPoints),
  spaceAfterPt: optional(values.spacingPoints),
};

/**
 * Highlight and link may also be null, which is not the same as missing: a null link takes the
 * link away. srcRun tells which old run the new one takes its look from.
 */
const editRun = z.object({
  ...characterFields,
  text: values.typedText,
  fontSize: optional(values.fontSize),
  baseline: optional(values.baseline),
  highlight: color.nullish(),
  link: values.linkTarget.nullish(),
  srcRun: optional(z.int()),
});

/**
 * srcPara names the old paragraph that a new one comes from, counted from 0. An empty array is
 * valid and leaves one empty paragraph.
 */
const editParagraphs = z.array(
  z.object({
    ...paragraphFields,
    runs: z.array(editRun),
    level: optional(values.level),
    srcPara: optional(z.int()),
  }),
);

const fontPatch = z.object({ ...characterFields, fontSizePt: optional(values.fontSize) });

const formatPatch = z.object({
  ...paragraphFields,
  bulletSizePct: optional(values.bulletSize),
  bulletColor: optional(color),
  indentDelta: optional(z.int()),
});

/**
 * A target without a place passes; the ops refuse it later with a message of their own.
 */
function spareEquations(op: EditOp, { place, id }: PlaceTarget): void {
  if (place && holdsEquation(place))
    refuse(op, `element "${id}" holds an equation, which this edit would destroy.`);
}

export const textOps = {
  setText(op, context) {
    const edits = checked(
      op,
      op.paragraphs,
      editParagraphs,
      `"paragraphs": an EditParagraph array.`,
    );
    const target = resolveOpPlace(context, op, { allowPart: true, types: ["text", "shape"] });
    spareEquations(op, target);
    return () => {
      const { place, id, groupId, index } = target;
      if (!holdsShape(place)) refuse(op, `no text child "${id}" in group "${groupId}".`);
      // Told by the tag of the stored XML, which says for certain what the element is.
      if (storedXml(place).startsWith("<p:cxnSp"))
        refuse(
          op,
          `${groupId ? "group child" : "element"} "${id}" is a connector, which cannot hold text.`,
        );
      // Read before the text is set, for the record: the runs of a paragraph are joined directly
      // and the paragraphs by a line feed, so "a", "b" and then "c" give "ab\nc".
      const old = place.el.text?.paragraphs;
      const lines = old?.map(({ runs }) => runs.map(run => run.text).join(""));
      // No result from the writer means that the child was not found in the XML, which is a
      // refusal.
      const changed =
        setElementText(
          context.opened,
          place,
          op.told ? storedParagraphs(old ?? [], edits) : edits,
        ) ?? refuse(op, childNotLocated(target));
      // Inside a group this stays false whatever the level does, so the slide is read again only
      // for elements that stand on it directly.
      const levelDirty = !groupId && changed.level === true;
      // What a paragraph inherits depends on its level.
      if (levelDirty) materializeSlide(context.opened, index);
      return { before: lines?.join("\n") ?? "", after: { levelDirty } };
    };
  },

  setFont(op, context) {
    const font = checked(op, op.font, fontPatch, `"font": an ElementFontPatch object.`);
    const target = resolveOpPlace(context, op);
    spareEquations(op, target);
    return () => {
      // A missing place and a writer that finds nothing to format end in the same refusal.
      if (!target.place || !setElementFont(target.place, font))
        refuse(op, `element "${target.id}" has no editable text to format.`);
      return { after: op.font };
    };
  },

  setParagraphFormat(op, context) {
    const format = checked(op, op.format, formatPatch, `"format": a ParagraphFormatPatch object.`);
    const target = resolveOpPlace(context, op);
    spareEquations(op, target);
    return () => {
      // Here, too, a format that the writer could not apply anywhere is refused and not passed
      // over.
      if (!target.place || !setElementParagraphFormat(target.place, format))
        refuse(op, `element "${target.id}" has no paragraphs to format.`);
      return { after: op.format };
    };
  },
} satisfies OpGroup;
