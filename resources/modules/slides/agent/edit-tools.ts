/** The tools that change what stands in the deck. */
import { z } from "zod";
import type { ChartRequest, TableStyleRequest } from "../../../../bridge/records/slides-edits.ts";
import { OP_SIGNATURES } from "../../../../main/deck/ops/catalogue.ts";
import type { CanvasEditScript, EditOp } from "../../../../main/deck/ops/index.ts";
import { agentTool, pictureAddress, say } from "../../common/index.ts";
import { fitWidthPx } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { areCurrent, placeOf } from "./slide-numbers.ts";
import { agentStep, elementAt, refuseInRoom } from "./step.ts";

/**
 * An op is offered when it has a sig and no aiCallable key; the mere presence of that key leaves
 * it out, whatever its value. The same list fills the tool's description and its enum, so a name
 * that is not described is refused as well.
 */
const offered = Object.entries(OP_SIGNATURES).flatMap(([name, op]) =>
  "sig" in op && !("aiCallable" in op) ? [{ name, sig: op.sig }] : [],
);
const slideIndex = z.int().min(0);
const element = { slideIndex, id: z.string() };
/**
 * Width and height cannot be negative, but x and y can, so a box may begin left of or above the
 * slide.
 */
const box = { x: z.number(), y: z.number(), w: z.number().min(0), h: z.number().min(0) };
const inGroup = { id: z.string(), groupId: z.string().optional() };
const label = say("Sửa trang chiếu", "Editing the slides");
const noPicture = "The picture could not be fetched or placed. Try another address.";

/** An op with the slide that the agent means. What names slides in other ways, or moves them, needs the present order. */
function meant(asked: EditOp): EditOp {
  // Set after the spread, so that a told among the loose fields from the model cannot override it.
  const op = { ...asked, told: true };
  if (areCurrent()) return op;
  const { target } = op;
  const { group } = OP_SIGNATURES[op.op as keyof typeof OP_SIGNATURES];
  // Refused even if each slide could still be found, because only target.slide is translated
  // below.
  if (group === "slide" || group === "deck" || op.op === "setLink")
    throw new Error("The slides were moved since you read the deck. Call read_deck first.");
  // Ops without a slide number pass on as they are. Otherwise, if the agent read the order a, b, c
  // and it is now c, a, b, its slide 0 becomes 1.
  if (typeof target?.slide !== "number") return op;
  return { ...op, target: { ...target, slide: placeOf(target.slide) } };
}

export const editTools = [
  agentTool({
    name: "apply_ops",
    label,
    description: `Applies up to 50 operations, all or none. Each is {op, target:{slide, el?}, …fields}; lengths are EMU.\n${offered.map(({ name, sig }) => `${name} ${sig}`).join("\n")}`,
    input: z.object({
      ops: z.array(z.looseObject({ op: z.enum(offered.map(({ name }) => name)) })).min(1),
    }),
    async run({ ops }) {
      // agentStep resolves to nothing, so the records leave its callback through this variable.
      let records: unknown;
      await agentStep("Nothing was applied.", async () => {
        // Numbers are translated inside the callback, after the waits of agentStep, and so against
        // the order that holds when the change is made.
        const reply = await tavri.deck.applyTxn({ ops: (ops as EditOp[]).map(meant) });
        // One failed op fails the call. The model gets a line for each failure, with its index, in
        // place of the general refusal.
        if (reply?.failures?.length)
          throw new Error(
            reply.failures.map(({ index, error }) => `[${index}] ${error}`).join("\n"),
          );
        records = reply?.records;
        return reply?.slides ?? null;
      });
      return records;
    },
  }),
  agentTool({
    name: "edit_slide",
    label,
    description:
      "Moves and resizes elements of one slide in the pixels of read_slide, and changes their text and looks; all or nothing.",
    input: z.object({
      slideIndex,
      boxes: z.array(z.object({ ...inGroup, ...box, rotation: z.number().default(0) })).default([]),
      edits: z
        .array(z.looseObject({ ...inGroup, kind: z.enum(["text", "style", "fill", "stroke"]) }))
        .default([])
        .describe(
          "With the field of its kind: paragraphs:[{runs:[{text}]}], style:{fontSize?,bold?,color?,align?}, fill:'#RRGGBB', stroke:{color,widthPt}|null.",
        ),
    }),
    // The place is looked up within the step, not when the tool is called, as the user may move
    // slides in between. A slide that is gone makes placeOf throw, and nothing is sent.
    run: ({ slideIndex, boxes, edits }) =>
      agentStep("Nothing to do.", () => {
        const place = { slideIndex: placeOf(slideIndex), fitWidthPx };
        const script = { boxes, edits: edits.map(edit => ({ ...edit, told: true })) };
        return tavri.deck.applyEditScript({ ...script, ...place } as CanvasEditScript);
      }),
  }),
  agentTool({
    name: "edit_chart",
    label,
    description:
      "Changes a chart by any of: kind, title, categories, series:[{name,values}], legendPos (none, t, b, l, r), dataLabels, gridlines, catAxisTitle, valAxisTitle, colorScheme (default, colorful, blue, warm, cool, mono), switchRowCol.",
    input: z.looseObject(element),
    // The schema is loose, so patch holds whatever else the model sent. The result of elementAt is
    // spread last: a sourceId among those fields cannot turn the edit to another element.
    run: ({ slideIndex, id, ...patch }) =>
      agentStep("The chart did not take it, or the user declined.", () =>
        tavri.charts.edit({ ...patch, ...elementAt(slideIndex, id) } as ChartRequest),
      ),
  }),
  agentTool({
    name: "edit_table_style",
    label,
    description:
      "Styles a table: by styleName (zebraBlue, zebraGray, headerDarkBlue, headerOrange, lightGrid, fullBorder, noBorder, none), or by firstRow, bandRow, shadingColor, borderPreset (all, none), borderColor, borderWidthPt, for cells:[{row,col}] or all.",
    input: z.looseObject(element),
    // As with charts, the looked-up slide and element are spread over the loose fields, and win.
    run: ({ slideIndex, id, ...style }) =>
      agentStep("The table did not take it.", () =>
        tavri.tables.setStyle({ ...style, ...elementAt(slideIndex, id) } as TableStyleRequest),
      ),
  }),
  agentTool({
    name: "insert_web_image",
    label: say("Chèn ảnh", "Adding a picture"),
    description:
      "Puts a picture that image_search found on a slide, cropped to fill a box in pixels.",
    input: z.object({ slideIndex, url: pictureAddress, ...box }),
    run({ slideIndex, url, x, y, w, h }) {
      // Comes before agentStep, so that a refusal throws before the user's draft is ended or an
      // undo batch begun.
      refuseInRoom();
      return agentStep(noPicture, () =>
        tavri.pictures.insertUrl({
          slideIndex: placeOf(slideIndex),
          url,
          fitWidthPx,
          xPx: x,
          yPx: y,
          wPx: w,
          hPx: h,
        }),
      );
    },
  }),
  agentTool({
    name: "replace_image",
    label: say("Thay ảnh", "Replacing a picture"),
    description: "Puts a picture that image_search found into the frame of one on a slide.",
    input: z.object({ ...element, url: pictureAddress }),
    // The id may be a durable or a source id; elementAt turns either into the present slide and
    // sourceId, and throws when no element has it.
    run({ slideIndex, id, url }) {
      refuseInRoom();
      return agentStep(noPicture, () =>
        tavri.pictures.replaceUrl({ ...elementAt(slideIndex, id), url }),
      );
    },
  }),
];
