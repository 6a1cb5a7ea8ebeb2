/*
 * Defines the ops that change a deck as a whole, each in two stages. Called with an op, an entry
 * checks its values and refuses bad ones before anything is changed; the function it gives back
 * does the work through the writers and, except for themes, refuses when that had no effect. Its
 * result describes the change for the caller.
 */
import { z } from "zod";
import {
  applyThemeEdit,
  elementKey,
  findReplaceInDeck,
  resizeDeck,
  slideKey,
  stampHeaderFooter,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { refuse } from "../engine/contract.ts";
import {
  checked,
  filledText,
  optional,
  slideSize,
  textOrNothing,
  typedText,
} from "../engine/values.ts";

const text = optional(z.string());
const yesOrNo = optional(z.boolean());
const footers = z.object({ date: text, dateAuto: yesOrNo, footer: text, slideNum: yesOrNo });
const seenColor = z.string().regex(/^#[\da-f]{6}([\da-f]{2})?$/i);
const themeChoices = z.object({
  kept: z.array(z.string()),
  colors: z.record(z.string(), z.record(z.string(), seenColor)),
});
/**
 * The # may be left out, but transparency is not accepted: #00FF00 and FFFF00 pass, black and
 * #00FF0080 do not.
 */
const schemeColor = z.string().regex(/^#?[\da-f]{6}$/i);

/** Ops on the whole deck. */
export const deckOps: OpGroup = {
  setSlideSize(op, { opened }) {
    const size = checked(op, op, slideSize, `"cx"/"cy" (EMU).`);
    // A copy made ahead of the resize, so that it keeps the old numbers whatever becomes of the
    // deck's own object.
    const before = { ...opened.deck.size };
    return () =>
      resizeDeck(opened, size.cx, size.cy)
        ? { before, after: size }
        : refuse(op, "the deck size could not be changed.");
  },

  findReplace(op, { opened }) {
    const find = checked(op, op.find, filledText, `"find": a non-empty search string.`);
    const replacement = checked(op, op.replace, typedText, `"replace".`);
    // For the two switches anything but true counts as false; the other two are refused when their
    // type is wrong.
    const options = {
      matchCase: op.matchCase === true,
      firstOnly: op.firstOnly === true,
      slideIndex: checked(op, op.slideIndex, optional(z.number()), `"slideIndex": a slide index.`),
      elementId: checked(op, op.elementId, text, `"elementId": an element id.`),
    };
    return () => {
      const { count, places } = findReplaceInDeck(opened.deck, find, replacement, options);
      // The lines below count on the refusal ending the op here.
      if (count === 0) refuse(op, `"${find}" was not found anywhere in the deck.`);
      // Ids are new on every read, so an element is named by its key, and by its id only when it
      // has none.
      const reworded = places.map(({ slide, el }) => ({
        slideId: slideKey(slide),
        elementKey: elementKey(el) ?? el.id,
      }));
      return { after: { count }, reworded };
    };
  },

  applyHeaderFooter(op, { opened }) {
    const settings = checked(op, op.settings, footers, `"settings".`);
    return () =>
      stampHeaderFooter(opened, settings)
        ? { after: op.settings }
        : refuse(op, "nothing changed (same settings as before).");
  },

  applyTheme(op, { opened }) {
    const name = checked(op, op.name, filledText, `"name": the theme name.`);
    const given = checked(
      op,
      op.colors,
      z.record(z.string(), z.unknown()),
      `"colors": a scheme-slot → "#RRGGBB" record (dk1/lt1/dk2/lt2/accent1..6/hlink/folHlink).`,
    );
    // Colours are checked one by one so that the refusal can name the slot, as in "colors.dk1". A
    // failed parse has no data and falls through to it.
    const colors = Object.fromEntries(
      Object.entries(given).map(([slot, color]) => [
        slot,
        schemeColor.safeParse(color).data ??
          refuse(op, `colors.${slot} must be a "#RRGGBB" string.`),
      ]),
    );
    const edit = {
      name,
      colors,
      majorFont: textOrNothing(op.majorFont),
      minorFont: textOrNothing(op.minorFont),
    };
    // Only in a room has an op such a number: there all members have the present colours, and not all the first ones.
    const fromNow = op.firstNumber !== undefined;
    // Choices that come without such a number are passed over, neither checked nor used.
    const ofAuthor = checked(
      op,
      fromNow ? op.choices : undefined,
      optional(themeChoices),
      `"choices" as its author's computer made them.`,
    );
    return () => {
      const { changes, choices } = applyThemeEdit(opened, edit, { fromNow, choices: ofAuthor });
      // Choices are reported only when they were made here; an op that brought its author's
      // already carries them.
      return { after: changes, chosen: fromNow && !ofAuthor ? { choices } : undefined };
    };
  },
};
