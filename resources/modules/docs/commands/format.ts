/*
 * Builds the commands that format letters and paragraphs, for buttons, choices and two dialogs.
 * `lookAt` gives the look at the selection, which `typeOf` and `paragraphOf` turn into the units
 * of the fields: points, centimetres and lines. Commands run the other way, turning values into
 * changes of Word properties that are applied within `editor.change`. The dialogs pass their
 * values through `touched` first, so that opening and confirming one does not even out a mixed
 * selection. Checked states are fixed when the table is built, so it has to be rebuilt as the
 * selection moves.
 */
import type { ListKind } from "../../../../main/docx/index.ts";
import type { IconName } from "../../../../ui/index.ts";
import { type Command, command, field, filled, worded } from "../../common/index.ts";
import { selectedRanges } from "../editing/cells.ts";
import { countings } from "../editing/counting.ts";
import type { Editor } from "../editing/editor.ts";
import {
  type Alignment,
  alignmentChanges,
  formatParagraphs,
  formatRuns,
  lookAt,
  type Toggle,
  type Type,
  typeChanges,
} from "../editing/format.ts";
import { roomAt } from "../editing/insert.ts";
import { setHeading, setList } from "../editing/paragraph-kinds.ts";
import type { Changes } from "../model/properties.ts";
import { colourCss } from "../showing/css.ts";
import { texts } from "../texts.ts";
import { fromCm, toCm, touched } from "./stage.ts";

const FONTS = [
  "Times New Roman",
  "Arial",
  "Calibri",
  "Cambria",
  "Courier New",
  "Tahoma",
  "Verdana",
];
const SIZES = [
  "8",
  "9",
  "10",
  "11",
  "12",
  "13",
  "14",
  "16",
  "18",
  "20",
  "24",
  "28",
  "36",
  "48",
  "72",
];
/**
 * Word stores spacing in twentieths of a point.
 */
const TWIPS_PER_POINT = 20;
/**
 * With the line rule "auto", Word counts line spacing in 240ths of a line.
 */
const SINGLE_LINE = 240;
/** A line holds at least a short word. */
const LEAST_TEXT_CM = 1;

/**
 * Doubles are dropped, so the present font can be put before the list even if it is in it.
 */
const choices = (values: readonly string[]) =>
  [...new Set(values)].map(value => ({ value, label: value }));

export function formatCommands(editor: Editor) {
  const { view, looks } = editor;
  const when = view.editable;
  // Looks anew at each call, while `look` below is fixed for labels and checks.
  const now = () => typeOf(lookAt(view.state, looks));
  const look = lookAt(view.state, looks);
  const [type, { align, list, level }] = [typeOf(look), paragraphOf(look)];
  const { mixed } = look;
  const setType = (changes: Type) => editor.change(tr => formatRuns(tr, typeChanges(changes)));
  const toggle = (name: Toggle, keys: string): Command => ({
    label: texts[name],
    icon: name,
    keys,
    when,
    checked: type[name],
    // Flips what holds at the moment of running, which may be newer than the `checked` shown.
    run: () => setType({ [name]: !now()[name] }),
  });
  const aligning = (name: Alignment, icon: IconName, keys: string): Command => ({
    label: texts[name],
    icon,
    keys,
    when,
    checked: align === name,
    run: () => editor.change(tr => formatParagraphs(tr, alignmentChanges(name))),
  });
  const listing = (kind: ListKind, icon: "bullets" | "numbers"): Command => ({
    label: texts[icon],
    icon,
    when,
    checked: list === kind,
    // Choosing the kind that the list already has takes the paragraphs out of it.
    run: () => editor.change(tr => setList(tr, list === kind ? "none" : kind, looks)),
  });
  const counting = (name: "countOn" | "beginAnew"): Command => ({
    label: texts[name],
    // A getter, so that the counting is looked into only when someone asks, and not each time the
    // table is built.
    get when() {
      return when && countings(view.state, looks)[name] !== undefined;
    },
    // Asked again on the transaction: if the step is no longer possible there, the transaction is
    // returned as it is.
    run: () => editor.change(tr => countings(tr, looks)[name]?.(tr) ?? tr),
  });
  return {
    bold: toggle("bold", "Ctrl+B"),
    italic: toggle("italic", "Ctrl+I"),
    underline: toggle("underline", "Ctrl+U"),
    "align-left": aligning("left", "alignLeft", "Ctrl+L"),
    "align-center": aligning("center", "alignCentre", "Ctrl+E"),
    "align-right": aligning("right", "alignRight", "Ctrl+R"),
    "align-justify": aligning("justify", "alignJustify", "Ctrl+J"),
    bullets: listing("bullet", "bullets"),
    numbers: listing("ordered", "numbers"),
    "go-on-counting": counting("countOn"),
    "begin-anew": counting("beginAnew"),
    level: command({
      label: texts.level,
      when,
      // A mixed selection shows an empty choice instead of the level of one of its paragraphs.
      fields: () => ({ level: levelField(mixed.level ? "" : level) }),
      run: values => editor.change(tr => setHeading(tr, Number(values.level), editor.source)),
    }),
    font: command({
      label: texts.font,
      when,
      fields: () => ({
        font: field.choice(texts.font, mixed.font ? "" : type.font, choices(FONTS)),
      }),
      run: setType,
    }),
    size: command({
      label: texts.size,
      when,
      // Text on both sides, because the choices are texts; `run` turns the chosen one back into a
      // number.
      fields: () => ({
        size: field.choice(texts.size, mixed.size ? "" : String(type.size), choices(SIZES)),
      }),
      run: ({ size }) => setType({ size: Number(size) }),
    }),
    "font-dialog": command({
      label: texts.font,
      keys: "Ctrl+D",
      when,
      // Unlike the single choices, the dialog shows one value even where the selection is mixed.
      // That does no harm as long as `run` writes only what was touched.
      fields: () => ({
        font: field.choice(texts.font, type.font, choices([type.font, ...FONTS])),
        size: field.number(texts.size, type.size, { min: 1, max: 1638, step: 0.5 }),
        colour: field.colour(texts.colour, type.colour),
        height: field.choice(texts.height, type.height, {
          baseline: texts.baseline,
          superscript: texts.superscript,
          subscript: texts.subscript,
        }),
        bold: field.check(texts.bold, type.bold),
        italic: field.check(texts.italic, type.italic),
        underline: field.check(texts.underline, type.underline),
        strike: field.check(texts.strike, type.strike),
      }),
      run: values => setType(touched(values, type)),
    }),
    "paragraph-dialog": paragraphDialog(editor),
  };
}

/**
 * A level beyond 3 is added to the usual ones: "5" gives 0, 1, 2, 3, 5. The empty level of a mixed
 * selection gets an empty label.
 */
function levelField(level: string) {
  const levels = [...new Set(["0", "1", "2", "3", level])].map(value => ({
    value,
    label: value === "0" ? texts.plainText : value && filled(texts.heading, value),
  }));
  return field.choice(texts.level, level, levels);
}

type Look = ReturnType<typeof lookAt>;

/**
 * Fills each gap with a plain value, so the fields have something to show and `touched` something
 * to compare with. Sizes are stored in half points: 23 gives 11.5, and a missing one 10.
 */
function typeOf(look: Look) {
  return {
    font: look.fontAscii ?? "",
    size: (look.sizeHalfPoints ?? 20) / 2,
    colour: colourCss(look.color)?.toLowerCase() ?? "#000000",
    height: look.vertAlign ?? ("baseline" as const),
    bold: look.bold ?? false,
    italic: look.italic ?? false,
    underline: look.underline ?? false,
    strike: look.strike ?? false,
  };
}

/**
 * Line spacing is rounded to hundredths: 276 / 240 gives 1.15, and no entry gives 1. Space of 200
 * twips is shown as 10 points.
 */
function paragraphOf(look: Look) {
  return {
    level: String(look.paragraph.level ?? 0),
    align: look.align ?? "left",
    list: look.paragraph.list?.kind ?? ("none" as const),
    left: toCm(look.indentLeftTwips),
    right: toCm(look.indentRightTwips),
    first: toCm(look.indentFirstLineTwips),
    before: (look.spaceBeforeTwips ?? 0) / TWIPS_PER_POINT,
    after: (look.spaceAfterTwips ?? 0) / TWIPS_PER_POINT,
    lines: Math.round(((look.lineRawTwips ?? SINGLE_LINE) / SINGLE_LINE) * 100) / 100,
  };
}

function paragraphDialog(editor: Editor): Command {
  // Taken once, when the command is built; both the fields and the comparison in `run` start from
  // it.
  const was = paragraphOf(lookAt(editor.view.state, editor.looks));
  // The limits stretch to take in the present value: an indent of 18 cm raises a maximum of 15 to
  // 18. Otherwise a paragraph already outside them could not be confirmed unchanged.
  const number = (label: string, value: number, min: number, max: number, hint?: string) =>
    field.number(label, value, {
      min: Math.min(min, value),
      max: Math.max(max, value),
      step: "any",
      hint,
    });
  return command({
    label: texts.paragraph,
    keys: "Ctrl+Alt+M",
    when: editor.view.editable,
    fields: () => ({
      level: levelField(was.level),
      align: field.choice(texts.alignment, was.align, {
        left: texts.left,
        center: texts.center,
        right: texts.right,
        justify: texts.justify,
      }),
      list: field.choice(texts.list, was.list, {
        none: texts.noList,
        bullet: texts.bullets,
        ordered: texts.numbers,
      }),
      lines: number(texts.lineSpacing, was.lines, 0.5, 10),
      before: number(texts.spaceBefore, was.before, 0, 500),
      after: number(texts.spaceAfter, was.after, 0, 500),
      left: number(texts.indentLeft, was.left, -5, 15),
      right: number(texts.indentRight, was.right, -5, 15),
      first: number(texts.indentFirst, was.first, -10, 10),
    }),
    run(values) {
      const { level, align, list, ...measures } = touched(values, was);
      // With 16 cm of room, indents may take up 15. A paragraph that already has 17 may keep them,
      // so its other settings can still be changed. Refused before any change is made.
      if (indentOf(values) > Math.max(indentOf(was), roomIn(editor) - LEAST_TEXT_CM))
        throw worded(texts.tooFarIn);
      // All steps share one undo. The measures come last, so that indents and spacing typed here
      // win over whatever the heading or list steps may set.
      editor.change(tr => {
        if (level) setHeading(tr, Number(level), editor.source);
        if (align) formatParagraphs(tr, alignmentChanges(align));
        if (list) setList(tr, list, editor.looks);
        formatParagraphs(tr, measureChanges(measures));
      });
    },
  });
}

/**
 * A hanging first line takes no further room: 2 left, 1 right and -1 first make 3, but with 1
 * first they make 4.
 */
const indentOf = ({ left, right, first }: Record<"left" | "right" | "first", number>) =>
  left + right + Math.max(0, first);

/** The width between the margins, or in the narrowest of the selected cells. */
function roomIn({ view, source }: Editor): number {
  const { doc, selection } = view.state;
  // One width for each selected range, taken at its start; the smallest decides, so the indents
  // fit everywhere.
  const widths = selectedRanges(selection).map(({ from }) => roomAt(doc, from, source).width);
  return toCm(Math.min(...widths));
}

function measureChanges({
  left,
  right,
  first,
  before,
  after,
  lines,
}: Partial<Record<string, number>>): Changes {
  // Tests for undefined, not for falsy values, since 0 is a real measure that must be written.
  const given = (value: number | undefined, attributes: (value: number) => object) =>
    value === undefined ? {} : attributes(value);
  // With no attribute given, the whole element is undefined and so left out of the change.
  const unlessEmpty = (attributes: object) =>
    Object.keys(attributes).length > 0 ? { ...attributes } : undefined;
  // Each measure also clears or switches off the attributes that would compete with it, such as
  // those counted in characters or lines and automatic spacing. A first line of -1 cm becomes a
  // hanging indent of about 567 twips and removes `w:firstLine`; a positive one removes
  // `w:hanging`. Spacing of 1.5 lines is written as 360 with the rule "auto".
  return {
    "w:ind": unlessEmpty({
      ...given(fromCm(left), twips => ({ "w:left": twips, "w:start": null, "w:leftChars": null })),
      ...given(fromCm(right), twips => ({ "w:right": twips, "w:end": null, "w:rightChars": null })),
      ...given(fromCm(first), twips => ({
        "w:firstLine": twips < 0 ? null : twips,
        "w:hanging": twips < 0 ? -twips : null,
        "w:firstLineChars": null,
      })),
    }),
    "w:spacing": unlessEmpty({
      ...given(before, points => ({
        "w:before": points * TWIPS_PER_POINT,
        "w:beforeAutospacing": "0",
        "w:beforeLines": null,
      })),
      ...given(after, points => ({
        "w:after": points * TWIPS_PER_POINT,
        "w:afterAutospacing": "0",
        "w:afterLines": null,
      })),
      ...given(lines, count => ({ "w:line": count * SINGLE_LINE, "w:lineRule": "auto" })),
    }),
  };
}
