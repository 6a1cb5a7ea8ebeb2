/*
 * Reads the requests for new shapes, pictures, tables, diagrams, media and pasted elements, and
 * passes them to the writers. Each op first finds its slide or element and parses its values into
 * a spec, then returns a function that does the writing, so bad input is reported before that
 * function can run. Writers answer null or false for what they cannot do, and that is turned into
 * a refusal naming the op. A successful insert is recorded by the ids it created.
 */
import { z } from "zod";
import {
  addPictureElement,
  addShapeElement,
  CONNECTOR_KINDS,
  type InsertedElement,
  insertDiagramGroup,
  insertMediaPicture,
  insertModelPicture,
  insertTableFrame,
  pasteElementPayloads,
  readTextsAgain,
  replacePictureImage,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { elementClips } from "../engine/clip-values.ts";
import { type EditOp, type OpOutcome, refuse } from "../engine/contract.ts";
import { modelParagraphs } from "../engine/paragraph-values.ts";
import { resolveOpElement, resolveOpSlide } from "../engine/targets.ts";
import * as values from "../engine/values.ts";

const { checked, optional, readOpBox, filledText, textOrNothing } = values;

/** More than fit on any slide, and few enough to stay quick. */
const mostCells = 10_000;

const shapeKind = z.union([
  z.enum(["textbox", ...Object.keys(CONNECTOR_KINDS)]),
  values.presetGeometry,
]);
/**
 * Both parts are required: a stroke with a colour but no width is refused rather than completed.
 */
const stroke = z.object({ color: values.color, widthEmu: values.lineWidth });
const bodyPr = z.object({
  wrap: optional(values.tokenOf("square none")),
  anchor: optional(values.tokenOf("t ctr b just dist")),
  insetsEmu: optional(
    z.object({
      l: values.coordinate,
      t: values.coordinate,
      r: values.coordinate,
      b: values.coordinate,
    }),
  ),
});
/**
 * The product is capped, not only each side: 100 by 100 gives 10,000 and passes, while 1 by 10,001
 * fails.
 */
const grid = z
  .object({ rows: z.number().min(1), cols: z.number().min(1) })
  .refine(({ rows, cols }) => rows * cols <= mostCells);

/**
 * Shared by the ops that carry a file, so that they refuse missing or empty bytes in the same
 * words.
 */
const readBytes = (op: EditOp) =>
  checked(op, op.bytes, values.bytes, `"bytes": non-empty image/media bytes.`);

/**
 * Reads what films, sounds and 3D models have in common. The poster may be left out, but one that
 * is given needs both bytes and an extension. Whether an extension can be used is left to the
 * writer.
 */
function readMediaFile(op: EditOp) {
  return {
    ext: checked(op, op.ext, filledText, `"ext".`),
    name: textOrNothing(op.name),
    poster: checked(
      op,
      op.poster,
      optional(z.object({ bytes: values.bytes, ext: filledText })),
      `"poster": {bytes, ext}.`,
    ),
  };
}

/** The record of an op that made one element, or its failure. */
export function createdOr(
  op: EditOp,
  inserted: InsertedElement | null,
  failure: string,
): OpOutcome {
  // `refuse` does not return, so a caller gets either a record with one id or an error, never an
  // empty record.
  return inserted ? { created: [inserted.elementId] } : refuse(op, failure);
}

/** Ops that put something new on a slide. */
export const insertOps: OpGroup = {
  addElement(op, context) {
    const { slide } = resolveOpSlide(context, op);
    // "none" and anything that is not text count as no fill and skip the colour check. Other texts
    // go through it, so "red" is refused.
    const fill = typeof op.fill === "string" && op.fill !== "none" ? op.fill : undefined;
    const spec = {
      offset: readOpBox(op, "offset"),
      kind: checked(op, op.kind, shapeKind, `"kind": "textbox" or a preset geometry name.`),
      paragraphs: checked(
        op,
        op.paragraphs,
        optional(modelParagraphs),
        `"paragraphs": [{runs:[{text}]}].`,
      ),
      fillColor: checked(op, fill, optional(values.color), `"fill": "#RRGGBB".`),
      stroke: checked(op, op.stroke, optional(stroke), `"stroke": {color:"#RRGGBB",widthEmu}.`),
      bodyPr: checked(op, op.bodyPr, optional(bodyPr), `"bodyPr": {wrap?,anchor?,insetsEmu?}.`),
    };
    return () => {
      // The element has to exist first, since `readTextsAgain` is given the very object that was
      // just added.
      const el = addShapeElement(slide, spec);
      readTextsAgain(context.opened, { slide, el });
      return { created: [el.id] };
    };
  },

  addPicture(op, context) {
    const { slide } = resolveOpSlide(context, op);
    const spec = {
      offset: readOpBox(op, "offset"),
      bytes: readBytes(op),
      ext: checked(op, op.ext, filledText, `"ext": the image extension (png/jpg/…).`),
      name: textOrNothing(op.name),
      descr: textOrNothing(op.descr),
    };
    return () => {
      // The extension was only checked for being filled in. The writer decides on the format, so
      // "svg" gets this far and is refused here.
      const picture = addPictureElement(context.opened, slide, spec);
      if (!picture)
        refuse(
          op,
          `unsupported image format ".${spec.ext}" (png/jpg/jpeg/gif/bmp/webp/tif supported).`,
        );
      return { created: [picture.id] };
    };
  },

  replacePicture(op, context) {
    const { slide, el } = resolveOpElement(context, op);
    const bytes = readBytes(op);
    const ext = checked(op, op.ext, filledText, `"ext": the image extension.`);
    // The crop is kept only when `keepSrcRect` is exactly true; otherwise it goes with the old
    // image. The record is empty because the element keeps its id.
    return () =>
      replacePictureImage(context.opened, slide, el.id, bytes, ext, {
        keepSrcRect: op.keepSrcRect === true,
      })
        ? {}
        : refuse(op, `element "${el.id}" is not a picture or the format ".${ext}" is unsupported.`);
  },

  addTable(op, context) {
    const { index } = resolveOpSlide(context, op);
    const spec = {
      offset: readOpBox(op, "offset"),
      ...checked(op, op, grid, `"rows" and "cols" (>= 1).`),
    };
    return () =>
      createdOr(
        op,
        insertTableFrame(context.opened, index, spec),
        "the table could not be inserted.",
      );
  },

  addSmartArt(op, context) {
    const { index } = resolveOpSlide(context, op);
    // Any text is accepted as a layout, since an unknown name still gets a diagram. An empty item
    // list also passes here, and it is the writer that turns it down.
    const content = z.object({ layout: z.string(), items: z.array(values.label) });
    const spec = {
      offset: readOpBox(op, "offset"),
      ...checked(op, op, content, `"layout" and "items".`),
    };
    return () =>
      createdOr(
        op,
        insertDiagramGroup(context.opened, index, spec),
        "the diagram could not be inserted.",
      );
  },

  addMedia(op, context) {
    const { index } = resolveOpSlide(context, op);
    const spec = {
      offset: readOpBox(op, "offset"),
      bytes: readBytes(op),
      kind: checked(op, op.kind, z.enum(["video", "audio"]), `"kind": "video" or "audio".`),
      ...readMediaFile(op),
    };
    return () =>
      createdOr(
        op,
        insertMediaPicture(context.opened, index, spec),
        "the media could not be embedded.",
      );
  },

  addModel3d(op, context) {
    // Unlike `addMedia` this reads no `kind`; the bytes and file details are checked by the same
    // helpers.
    const { index } = resolveOpSlide(context, op);
    const spec = { offset: readOpBox(op, "offset"), bytes: readBytes(op), ...readMediaFile(op) };
    return () =>
      createdOr(
        op,
        insertModelPicture(context.opened, index, spec),
        "the model could not be embedded.",
      );
  },

  pasteElements(op, context) {
    const { index } = resolveOpSlide(context, op);
    const items = checked(op, op.items, elementClips, `"items": copied element data.`);
    const shift = checked(
      op,
      op,
      z.object({ dx: values.coordinate, dy: values.coordinate }),
      `"dx"/"dy" (EMU offsets).`,
    );
    // The items go to the writer in one call, which lets a connector be tied to the copy of its
    // shape when both are pasted together. One shift applies to the whole set, and a null result
    // is refused instead of being recorded as nothing created.
    return () => ({
      created:
        pasteElementPayloads(context.opened, index, items, shift)?.elementIds ??
        refuse(op, "the clipboard items could not be pasted."),
    });
  },
};
