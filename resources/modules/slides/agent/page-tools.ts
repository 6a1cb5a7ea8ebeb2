/** The tools that draw whole slides, and keep the styles in which they are drawn. */
import { z } from "zod";
import { agentTool, pictureAddress, say } from "../../common/index.ts";
import { succeeded } from "../commands/file.ts";
import { deckTitle } from "../deck/file.ts";
import { deck, fitWidthPx, isBlank } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { areCurrent, placeOf } from "./slide-numbers.ts";
import { agentStep, refuseInRoom } from "./step.ts";

const PAGE = `A page is {background?:"#RRGGBB", elements:[…]} on a canvas of 1280 × 720; later elements lie on top; at most 48, of them 8 images. Each has x, y, w, h and is one of:
{type:"text", paragraphs, valign?:"top"|"middle"|"bottom"}
{type:"shape", shape, fill?, stroke?:{color,widthPt}, paragraphs?}; shape: rect, roundRect, ellipse, triangle, rightArrow, leftArrow, upArrow, downArrow, chevron, diamond, parallelogram, trapezoid, hexagon, pentagon, pie, donut, star5, heart, cloud, line, lineArrow
{type:"image", url} with an address from image_search
paragraphs: [{runs:[{text,sizePt?,bold?,italic?,color?,font?}], align?, bullet?, lineSpacingPct?, spaceBeforePt?, spaceAfterPt?}]. A point is 1.33 pixels; a class reads nothing under 18 points.`;

/**
 * Checks only that there is a list of elements, and that a url, where given, is a permitted
 * picture address. Being loose, it keeps all other fields, which go on to generatePage as JSON.
 */
const page = z.looseObject({
  elements: z.array(z.looseObject({ url: pictureAddress.optional() })),
});
const stylesLabel = say("Xem mẫu phong cách", "Looking at the styles");

export const pageTools = [
  agentTool({
    name: "generate_deck",
    label: say("Vẽ trang mới", "Drawing slides"),
    description: `Draws slides that the user can edit, and saves the deck in the user's Dunmo folder, unless it is on Drive: then the user saves it. mode: "append"; "insert_at" or "replace_at" with an index and one page; "replace" makes a new deck of them, for an empty one or when asked.\n${PAGE}`,
    input: z.object({
      pages: z.array(page).min(1).max(30),
      mode: z.enum(["append", "insert_at", "replace_at", "replace"]).default("append"),
      index: z.int().min(0).optional(),
      title: z
        .string()
        .optional()
        .describe("Names the file in that folder; leave it out for a deck that has a name."),
    }),
    // Works in two phases: all pages are drawn first, outside the undo step, and then landed
    // together within one. A page that fails therefore leaves the deck as it was.
    async run({ pages, mode: asked, index, title }) {
      // The white slide of a new deck would stay in front of the lesson.
      const mode = asked === "append" && isBlank(deck.now) && !deck.now.isDirty ? "replace" : asked;
      // Tests the mode that was settled on, not the one asked for, so an append that became a
      // replace is refused here too.
      if (mode === "replace") refuseInRoom();
      // Pages are drawn side by side, but Promise.all keeps their order, so the markers land in
      // the order the model gave.
      const built = await Promise.all(
        pages.map(page => tavri.generation.generatePage({ specJson: JSON.stringify(page) })),
      );
      // The first page that failed ends the call. Pages are counted from 0 here: "Page 1" is the
      // second.
      const made = built.map((page, i) => {
        if (page.ok) return page;
        throw new Error(`Page ${i}: ${page.error}`);
      });
      let warning: string | undefined;
      let firstSlideIndex = 0;
      await agentStep("Nothing has landed.", async () => {
        // While the numbers are current, index goes through untouched, since insert_at may name
        // the place after the last slide: with 3 slides, placeOf(3) would throw. Without a title
        // the deck's own is used, except for a replace, which passes none.
        const landed = await tavri.generation.land(
          made.map(({ marker }) => marker),
          fitWidthPx,
          mode,
          index === undefined || areCurrent() ? index : placeOf(index),
          title ?? (mode === "replace" ? undefined : deckTitle()),
        );
        // Returned before the path and font are set, so a failed landing leaves both alone.
        if ("error" in landed) return landed;
        warning = landed.fallbackReason;
        deck.set({ path: landed.path || null, defaultFont: landed.defaultFont });
        // Takes the first of the three that is present. As ?? passes over only null and undefined,
        // a 0 counts as an answer.
        firstSlideIndex = landed.appendedFrom ?? landed.replacedIndex ?? landed.insertedIndex ?? 0;
        return { slides: landed.slides, index: firstSlideIndex };
      });
      // Pages without failures count as an empty list, so the result is one flat list over all
      // pages.
      const picturesLeftOut = made.flatMap(({ imageFailures = [] }) => imageFailures);
      return {
        firstSlideIndex,
        slideCount: deck.now.slides.length,
        picturesLeftOut,
        warning,
      };
    },
  }),
  agentTool({
    name: "list_styles",
    label: stylesLabel,
    description: "Lists the styles that the user has had saved.",
    input: z.object({}),
    run: () => tavri.styles.list(),
  }),
  agentTool({
    name: "load_style",
    label: stylesLabel,
    description: "Reads a saved style, to draw pages in it.",
    input: z.object({ name: z.string() }),
    async run({ name }) {
      const style = await tavri.styles.load(name);
      return succeeded(style) && style;
    },
  }),
  agentTool({
    name: "save_style",
    label: say("Lưu mẫu phong cách", "Saving the style"),
    description:
      "When the user asks: keeps a description of this deck's colours, fonts and layouts under a name, and beside its file.",
    input: z.object({
      name: z.string().min(1),
      topic: z.string().default(""),
      styleSkill: z.string().min(1),
    }),
    // The name is split off, so the sidecar gets only topic and styleSkill, while the saved style
    // also gets the time of saving.
    async run({ name, ...style }) {
      succeeded(await tavri.styles.save(name, { ...style, createdAt: new Date().toISOString() }));
      // The sidecar's failure does not fail the tool; besideTheFile tells the model whether it was
      // written.
      return { saved: name, besideTheFile: (await tavri.styles.saveSidecar(style)).ok };
    },
  }),
];
