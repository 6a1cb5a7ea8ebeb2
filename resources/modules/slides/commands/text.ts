/** How text looks: the selected letters while the user types, else all of the selected elements. */

import { EMU_PER_CM } from "../../../../main/common/units.ts";
import type { Align } from "../../../../main/deck/model/index.ts";
import type { ParagraphFormatPatch } from "../../../../main/deck/writers/index.ts";
import type { IconName } from "../../../../ui/index.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { sendDraft } from "../deck/draft.ts";
import { asOneStep } from "../deck/edit.ts";
import { isShape, layoutOf, pointsOf, runsOf, takesText } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import {
  formatAt,
  hangingAt,
  numberHang,
  runAt,
  withFormat,
  withLook,
} from "../text/formatting.ts";
import { readText, textPlaceIn } from "../text/place.ts";
import type { Look } from "../text/schema.ts";
import { type Context, hex, rulerOf } from "./context.ts";

/**
 * `textTools` joins these with the default font and the added ones, then sorts them, so the order
 * here does not show.
 */
const USUAL_FONTS = [
  "Arial",
  "Calibri",
  "Cambria",
  "Courier New",
  "Georgia",
  "Segoe UI",
  "Tahoma",
  "Times New Roman",
  "Verdana",
];
/**
 * In points. The form "Another font or size" takes what is not listed, from 1 to 4000.
 */
const SIZES = [8, 10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 72, 96];

/**
 * The table menu uses these too, for the text in a cell.
 */
export const anchors = textsOf({
  top: ["Ở trên", "At the top"],
  middle: ["Ở giữa", "In the middle"],
  bottom: ["Ở dưới", "At the bottom"],
});
const autofits = textsOf({
  none: ["Để nguyên", "Leave it"],
  shrink: ["Thu nhỏ chữ", "Shrink the text"],
  resize: ["Nới khung theo chữ", "Fit the box to the text"],
});
/**
 * The keys are the names that DrawingML gives to text directions and are written as they stand, so
 * they must keep their spelling.
 */
const directions = textsOf({
  horz: ["Nằm ngang", "Across"],
  vert: ["Xoay xuống", "Turned down"],
  vert270: ["Xoay lên", "Turned up"],
  wordArtVert: ["Xếp dọc từng chữ", "Stacked"],
  eaVert: ["Dọc kiểu Đông Á", "East Asian vertical"],
});

type Bullet = "none" | "char" | "number";

/** The format that the tools show, and the ways to change it. */
function formatting({
  text: { session, state },
  nodes,
  scene,
  selection,
  onSlide,
  defaultFont,
  edit,
  tryEdit,
}: Context) {
  // The first selected element that takes text stands for all of them in what the tools show.
  // Changes still go to the whole target.
  const layout = layoutOf(nodes.find(takesText), selection.cell);
  const [line] = layout?.lines ?? [];
  const [run] = line ? runsOf(line) : [];
  const mark = line?.runs.find(({ isBullet }) => isBullet)?.text;
  // Brings a drawn run into the form of a `Look`. The font is the one named in `srcFontFamily`,
  // and `fullSize`, where the run has it, goes before the size worked out from pixels.
  const drawn = run &&
    scene && {
      ...run,
      fontFamily: run.srcFontFamily,
      fontSize: run.fullSize ?? pointsOf(run.fontSizePx, scene),
    };
  // While the user types, the look comes from the editor; otherwise from the first run that was
  // drawn, and without either it is empty.
  const look: Omit<Look, "outline" | "gradient" | "glow" | "shadow"> =
    (state ? runAt(state).look : drawn) ?? {};
  // Outside the editor the kind of list is read off the drawn mark. A letter or digit followed by
  // a point or bracket means numbers, so `1.` and `a)` are numbers while `•` is a plain bullet. No
  // mark means no list.
  const bullet: Bullet = state
    ? (formatAt(state).bullet?.type ?? "none")
    : mark
      ? /\w[.)]/.test(mark)
        ? "number"
        : "char"
      : "none";
  const inElements = (format: ParagraphFormatPatch) =>
    tryEdit(target => tavri.text.setParagraphFormat({ ...target, ...format }));
  // The size of 18 is a start that a size in `look` overwrites. The font is settled after the
  // spread: that of the look, else the default font, else Arial.
  return {
    when: session !== undefined || (onSlide && nodes.some(takesText)),
    look: { fontSize: 18, ...look, fontFamily: look.fontFamily ?? defaultFont ?? "Arial" },
    align: (state ? formatAt(state).align : line?.align) ?? "left",
    bullet,
    layout,
    // In a session the change is dispatched to the editor, built on the state that the view has at
    // that moment rather than the one captured above, so that changes in a row add up. Otherwise
    // `setFont` gets it, under its own name for the size, `fontSizePt`; this is undefined when the
    // size does not change.
    setLook(changes: Look) {
      if (session) return session.view.dispatch(withLook(session.view.state, changes));
      return edit(target =>
        tavri.text.setFont({ ...target, ...changes, fontSizePt: changes.fontSize }),
      );
    },
    setAlign: (align: Align) =>
      session
        ? session.view.dispatch(withFormat(session.view.state, () => ({ align })))
        : inElements({ align }),
    // Numbers need room that grows with the font, so just they get a hang worked out from its
    // size. The editor takes it as a negative indent at the paragraph's level, the call for
    // elements as `bulletHangEmu`. For the other kinds it is undefined and nothing is added in the
    // editor.
    setBullet(type: Bullet) {
      const hang = type === "number" ? numberHang(look.fontSize) : undefined;
      if (!session) return inElements({ bullet: type, bulletHangEmu: hang });
      return session.restructure(({ level = 0 }) => ({
        bullet: { type },
        ...(hang && hangingAt(level, -hang)),
      }));
    },
    // `??` falls through to the elements when there is no session. The session's own `indent` must
    // therefore give something other than null or undefined when it has done the work.
    indent: (indentDelta: number) => session?.indent(indentDelta) ?? inElements({ indentDelta }),
  };
}
type Formatting = ReturnType<typeof formatting>;

/**
 * The name does three jobs: it is the icon, the property of the look that is read and the one that
 * is written.
 */
function switchOf(
  { when, look, setLook }: Formatting,
  name: "bold" | "italic" | "underline" | "strike",
  label: string,
  keys?: string,
): Command {
  return {
    label,
    icon: name,
    keys,
    when,
    checked: !!look[name],
    run: () => setLook({ [name]: !look[name] }),
  };
}

function alignment(
  { when, align, setAlign }: Formatting,
  value: Align,
  icon: IconName,
  label: string,
  keys: string,
): Command {
  // `align` falls back to left even when nothing with text is selected. Without `when` in the
  // test, the button for the left would then look pressed.
  return { label, icon, keys, when, checked: when && align === value, run: () => setAlign(value) };
}

function listing({ when, bullet, setBullet }: Formatting, type: Bullet, label: string): Command {
  return {
    label,
    icon: "bullets",
    when,
    checked: bullet === type,
    // Choosing the kind that is on takes the list away; choosing the other one replaces it, so
    // numbers become bullets in one step.
    run: () => setBullet(bullet === type ? "none" : type),
  };
}

/**
 * The set drops repeats and keeps the order, so a default font that is also a usual one is offered
 * once.
 */
const choicesOf = (values: readonly string[]) =>
  [...new Set(values)].map(value => ({ value, label: value }));

export function textTools(c: Context): Entry[] {
  const f = formatting(c);
  const { when, look, setLook } = f;
  const names = {
    font: say("Phông chữ", "Font"),
    size: say("Cỡ chữ", "Size"),
    colour: say("Màu chữ", "Text colour"),
  };
  // The spread makes a new array, so `sort`, which works in place, leaves `USUAL_FONTS` and the
  // fonts of the context as they were.
  const fonts = [...(c.defaultFont ? [c.defaultFont] : []), ...USUAL_FONTS, ...c.addedFonts].sort();
  return [
    command({
      label: names.font,
      when,
      fields: () => ({ fontFamily: field.choice(names.font, look.fontFamily, choicesOf(fonts)) }),
      run: setLook,
    }),
    command({
      label: names.size,
      when,
      // Choices are strings, so the size is turned into one here and back into a number in `run`.
      fields: () => ({
        size: field.choice(names.size, String(look.fontSize), choicesOf(SIZES.map(String))),
      }),
      run: ({ size }) => setLook({ fontSize: Number(size) }),
    }),
    switchOf(f, "bold", say("Đậm", "Bold"), "Ctrl+B"),
    switchOf(f, "italic", say("Nghiêng", "Italic"), "Ctrl+I"),
    switchOf(f, "underline", say("Gạch chân", "Underline"), "Ctrl+U"),
    command({
      label: names.colour,
      icon: "textColour",
      when,
      fields: () => ({ color: field.colour(names.colour, hex(look.color)) }),
      run: setLook,
    }),
    "-",
    alignment(f, "left", "alignLeft", say("Căn trái", "Align left"), "Ctrl+L"),
    alignment(f, "center", "alignCentre", say("Căn giữa", "Centre"), "Ctrl+E"),
    alignment(f, "right", "alignRight", say("Căn phải", "Align right"), "Ctrl+R"),
    listing(f, "char", say("Gạch đầu dòng", "Bullets")),
  ];
}

/**
 * The keys are the names that `setParagraphFormat` takes, which lets the changed fields be spread
 * into that call as they are.
 */
type Spacing = Record<"lineSpacingPct" | "spaceBeforePt" | "spaceAfterPt", number>;

/** That of the first paragraph of the selected text. */
async function spacingNow(): Promise<Spacing> {
  // Has to come before the reading, so that what was just typed has been sent by the time the text
  // is read. Where there is no text to read, the usual values stand: 100 percent and no space
  // around paragraphs.
  await sendDraft();
  const place = textPlaceIn(deck.now);
  const [first] = (place && (await readText(place))) ?? [];
  return {
    lineSpacingPct: first?.lineHeight ?? 100,
    spaceBeforePt: first?.spaceBefore ?? 0,
    spaceAfterPt: first?.spaceAfter ?? 0,
  };
}

export function textMenu(c: Context): Entry[] {
  const f = formatting(c);
  const { when, look, layout } = f;
  const { edit } = c;
  const raise = (label: string, baseline: number): Command => {
    // Signs are compared and not amounts, so text raised by 40 also ticks the superscript,
    // although this command sets 30. Choosing a ticked entry returns the baseline to 0. Both
    // entries need a session, so they act on letters and not on whole elements.
    const checked = Math.sign(look.baseline ?? 0) === Math.sign(baseline);
    return {
      label,
      checked,
      when: c.text.session !== undefined,
      run: () => f.setLook({ baseline: checked ? 0 : baseline }),
    };
  };
  const points = { min: 0, max: 200, step: "any" } as const;
  // The left inset alone stands for both sides in the form. It is kept here so that `run` can tell
  // whether the number was touched.
  const sideMargin = rulerOf(c.scene).cm(layout?.insets.l ?? 0);
  // Filled by `fields` and compared in `run`, so the form must have been opened first; without it
  // every value would count as changed.
  let spacing: Spacing | undefined;
  return [
    command({
      label: say("Phông và cỡ chữ khác", "Another font or size"),
      when,
      fields: () => ({
        fontFamily: field.text(say("Tên phông", "Font name"), look.fontFamily, { required: true }),
        fontSize: field.number(say("Cỡ (pt)", "Size (pt)"), look.fontSize, {
          min: 1,
          max: 4000,
          step: "any",
        }),
      }),
      run({ fontFamily, fontSize }) {
        // A name made of spaces alone is empty after the trim and is turned away.
        const name = fontFamily.trim();
        if (!name) throw worded(say("hãy ghi tên phông.", "a font has a name."));
        return f.setLook({ fontFamily: name, fontSize });
      },
    }),
    switchOf(f, "strike", say("Gạch ngang", "Strike through")),
    raise(say("Chỉ số trên", "Superscript"), 30),
    raise(say("Chỉ số dưới", "Subscript"), -25),
    "-",
    alignment(f, "justify", "alignJustify", say("Căn đều hai bên", "Justify"), "Ctrl+J"),
    listing(f, "number", say("Đánh số", "Numbers")),
    { label: say("Lùi vào một mức", "One level in"), when, run: () => f.indent(1) },
    { label: say("Lùi ra một mức", "One level out"), when, run: () => f.indent(-1) },
    command({
      label: say("Giãn dòng cả khung", "Spacing of the whole box"),
      when: when && c.onSlide,
      // The lower limit is 50 percent unless the text is tighter already. A spacing of 30 brings
      // the limit down to 30, so the form accepts the value with which it opened.
      async fields() {
        spacing = await spacingNow();
        return {
          lineSpacingPct: field.number(
            say("Giãn dòng (%)", "Line spacing (%)"),
            spacing.lineSpacingPct,
            { min: Math.min(50, spacing.lineSpacingPct), max: 400, step: "any" },
          ),
          spaceBeforePt: field.number(
            say("Cách đoạn trước (pt)", "Before a paragraph (pt)"),
            spacing.spaceBeforePt,
            points,
          ),
          spaceAfterPt: field.number(
            say("Cách đoạn sau (pt)", "After a paragraph (pt)"),
            spacing.spaceAfterPt,
            points,
          ),
        };
      },
      async run(wanted) {
        // What is left as it was may be finer than the form can say.
        const changed = Object.entries(wanted).filter(
          ([name, value]) => value !== spacing?.[name as keyof Spacing],
        );
        // When just the line spacing goes from 100 to 120, this holds `lineSpacingPct: 120` and
        // the two spaces are not sent. With nothing changed there is no edit at all.
        const format = Object.fromEntries(changed);
        if (changed.length)
          await edit(target => tavri.text.setParagraphFormat({ ...target, ...format }));
      },
    }),
    command({
      label: say("Chữ trong khung", "Text in its box"),
      when: isShape(c.top) && layout !== undefined,
      fields: () => ({
        anchor: field.choice(say("Vị trí", "Place"), layout?.anchor ?? "top", anchors),
        autofit: field.choice(
          say("Khi chữ tràn khung", "When it overflows"),
          layout?.autofit ?? "none",
          autofits,
        ),
        vert: field.choice(say("Hướng chữ", "Direction"), layout?.vert ?? "horz", directions),
        margin: field.number(
          say("Lề trái và phải (cm)", "Left and right margin (cm)"),
          sideMargin,
          { min: 0, step: "any" },
        ),
        wrap: field.check(say("Tự xuống dòng", "Wrap lines"), layout?.wrap),
      }),
      // `props` is what remains of the form: the fit, the direction and the wrapping. The place of
      // the text has a call of its own, hence two edits in one step. With 360000 EMU to a
      // centimetre, a new margin of 0.25 becomes 90000 on both sides.
      run: ({ anchor, margin, ...props }) =>
        asOneStep(async () => {
          // The two sides may differ, and one number would make them alike.
          const side = margin === sideMargin ? undefined : Math.round(margin * EMU_PER_CM);
          await edit(target => tavri.text.setAnchor({ ...target, anchor }));
          // `insets` is left out altogether when the margin was not touched, so that each side
          // keeps its own value.
          await edit(target =>
            tavri.text.setBodyProps({
              ...target,
              props: { ...props, ...(side !== undefined && { insets: { l: side, r: side } }) },
            }),
          );
        }),
    }),
  ];
}
