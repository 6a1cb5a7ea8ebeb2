/*
 * Makes the formatting commands for the selected cells, split into toolbar tools and further menu
 * entries. The style of the active cell is read once and gives the ticks and the starting values
 * of the fields, while the edits themselves go to the whole selection. Nearly all of them pass
 * through one helper that checks protection and then hands a style delta to formatCells; merging
 * goes to the sheet directly. Because the style is a snapshot, the commands have to be built again
 * once the selection or its formatting changes.
 */
import { shortDate } from "../../../../main/common/typed-values.ts";
import { type Command, command, type Entry, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { mergeAt } from "../workbook/cells.ts";
import { formatFromInput, isGeneral } from "../workbook/input.ts";
import { mergeCells, unmergeCells } from "../workbook/lines.ts";
import type { StyleDelta } from "../workbook/model.ts";
import { sizeOf } from "../workbook/ranges.ts";
import { clearFormats, drawBorders, formatCells, styleAt } from "../workbook/styles.ts";
import { requireUnprotected } from "../workbook/writing.ts";

const texts = textsOf({
  font: ["Phông chữ", "Font"],
  size: ["Cỡ chữ", "Font size"],
  bold: ["Đậm", "Bold"],
  italic: ["Nghiêng", "Italic"],
  underline: ["Gạch chân", "Underline"],
  strikethrough: ["Gạch ngang", "Strike through"],
  fontColor: ["Màu chữ", "Text colour"],
  fillColor: ["Màu nền", "Fill colour"],
  noFill: ["Bỏ màu nền", "No fill"],
  left: ["Căn trái", "Align left"],
  center: ["Căn giữa", "Centre"],
  right: ["Căn phải", "Align right"],
  wrapText: ["Tự xuống dòng", "Wrap text"],
  merge: ["Gộp ô", "Merge cells"],
  borders: ["Đường viền", "Borders"],
  sides: ["Cạnh", "Sides"],
  line: ["Nét", "Line"],
  colour: ["Màu", "Colour"],
  numbers: ["Định dạng số", "Number format"],
  ownFormat: ["Định dạng số khác", "Other number format"],
  code: ["Mã định dạng", "Format code"],
  codeHint: ['Ví dụ: 0.000 hoặc #,##0 "kg"', 'For example 0.000 or #,##0 "kg"'],
  alignment: ["Căn chỉnh", "Alignment"],
  level: ["Theo chiều dọc", "Vertically"],
  indent: ["Thụt lề", "Indent"],
  rotation: ["Góc xoay (độ)", "Rotation (degrees)"],
  locked: ["Khoá ô khi bảo vệ", "Lock when protected"],
  clear: ["Xoá định dạng", "Clear formats"],
});
const sideNames = textsOf({
  all: ["Mọi cạnh", "All"],
  outer: ["Viền ngoài", "Outline"],
  top: ["Trên", "Top"],
  bottom: ["Dưới", "Bottom"],
  left: ["Trái", "Left"],
  right: ["Phải", "Right"],
  none: ["Không viền", "None"],
});
const lineNames = textsOf({
  thin: ["Mảnh", "Thin"],
  medium: ["Vừa", "Medium"],
  thick: ["Đậm", "Thick"],
  dashed: ["Nét đứt", "Dashed"],
  dotted: ["Chấm", "Dotted"],
  double: ["Đôi", "Double"],
});
const levelNames = textsOf({
  top: ["Trên", "Top"],
  center: ["Giữa", "Middle"],
  bottom: ["Dưới", "Bottom"],
});
/**
 * Each key is the format code that is written to the cells, each value the label to choose it by,
 * mostly a sample number in that format. The key for dates comes from shortDate, so the two can't
 * drift apart.
 */
const numberFormats: Readonly<Record<string, string>> = textsOf({
  General: ["Chung", "General"],
  "0.0": ["7,5", "7,5"],
  "0.00": ["7,50", "7,50"],
  "#,##0": ["1.234", "1.234"],
  '#,##0 "₫"': ["1.234 ₫", "1.234 ₫"],
  "0%": ["75%", "75%"],
  "0.0%": ["75,0%", "75,0%"],
  [shortDate]: ["Ngày", "Date"],
  "h:mm": ["Giờ", "Time"],
  "@": ["Văn bản", "Text"],
});
/**
 * Values become strings because a choice works with strings, so a size of 11 is offered as "11"
 * and has to be turned back into a number when applied.
 */
const listOf = (values: readonly (string | number)[]) =>
  values.map(String).map(value => ({ value, label: value }));
export const fontChoices = listOf([
  "Times New Roman",
  "Arial",
  "Calibri",
  "Cambria",
  "Tahoma",
  "Verdana",
  "Courier New",
]);
const sizeChoices = listOf([8, 9, 10, 11, 12, 13, 14, 16, 18, 20, 24, 28, 36, 48]);

/**
 * The sheet taken here serves for reading the present style. The edits below use the sheet that
 * the session hands them, not this one.
 */
export function formatCommands(session: Session): { tools: Entry[]; entries: Entry[] } {
  const { book, sheet, selection } = session;
  const style = styleAt(book, sheet, selection.active);
  const change = (edit: Parameters<Session["changeCells"]>[0]) =>
    session.changeCells((sheet, range, book) => {
      // Its result isn't used, so it can stop an edit only by throwing. It stands before the edit
      // so that a protected sheet is refused before anything is worked out.
      requireUnprotected(sheet);
      return edit(sheet, range, book);
    });
  const apply = (delta: StyleDelta) => change((sheet, range) => formatCells(sheet, range, delta));
  // What is given in more is spread last, so it adds the icon and keys and could also override the
  // parts set here.
  const toggle = (
    key: "bold" | "italic" | "underline" | "strikethrough" | "wrapText",
    more: Partial<Command> = {},
  ): Command => ({
    label: texts[key],
    checked: style[key],
    // The active cell decides for all. If it is bold and its neighbours are not, the whole
    // selection ends up not bold.
    run: () => apply({ [key]: !style[key] }),
    ...more,
  });
  const align = (side: "left" | "center" | "right", icon: Command["icon"]): Command => ({
    label: texts[side],
    icon,
    checked: style.horizontalAlignment === side,
    run: () => apply({ horizontalAlignment: side }),
  });
  // The usual colour is just where the picker starts when the cell has none of its own; nothing is
  // written until the command runs.
  const colour = (key: "fontColor" | "fillColor", icon: Command["icon"], usual: string) =>
    command({
      label: texts[key],
      icon,
      fields: () => ({ value: field.colour(texts[key], style[key] ?? usual) }),
      run: ({ value }) => apply({ [key]: value }),
    });
  // Taken from the active cell, and it decides both the tick and whether running merges or splits.
  const isMerged = !!mergeAt(sheet, selection.active);
  const merge: Command = {
    label: texts.merge,
    icon: "merge",
    checked: isMerged,
    when: sizeOf(selection.range) > 1,
    // The merge comes first and the centring is applied to the sheet it returns. Formatting the
    // sheet that was passed in would lose the merge.
    run: () =>
      session.changeSheet((sheet, range) =>
        isMerged
          ? unmergeCells(sheet, range)
          : formatCells(mergeCells(sheet, range), range, { horizontalAlignment: "center" }),
      ),
  };
  // One command object that stands in both the toolbar and the menu. Line style and colour are
  // hidden when the borders are being removed, since they'd have no meaning there.
  const borders = command({
    label: texts.borders,
    icon: "borders",
    fields: () => ({
      sides: field.choice(texts.sides, "all", sideNames),
      style: field.choice(texts.line, "thin", lineNames, { when: ({ sides }) => sides !== "none" }),
      color: field.colour(texts.colour, "#000000", { when: ({ sides }) => sides !== "none" }),
    }),
    // The sides say where to draw; what is left of the answer, style and colour, is passed on
    // together as the line.
    run: ({ sides, ...line }) => change((sheet, range) => drawBorders(sheet, range, sides, line)),
  });
  const { textRotation = 0 } = style;
  // A style that counts as general, or has no format at all, selects "General", so the choice has
  // a value to start from.
  const numberFormat = isGeneral(style) ? "General" : (style.numberFormat ?? "General");
  const tools: Entry[] = [
    command({
      label: texts.font,
      fields: () => ({
        fontFamily: field.choice(texts.font, style.fontFamily ?? "Calibri", fontChoices),
      }),
      run: apply,
    }),
    command({
      label: texts.size,
      // The size is made a string to match the choices, with 11 standing in for a cell without a
      // size.
      fields: () => ({ size: field.choice(texts.size, String(style.fontSize ?? 11), sizeChoices) }),
      run: ({ size }) => apply({ fontSize: Number(size) }),
    }),
    toggle("bold", { icon: "bold", keys: "Ctrl+B" }),
    toggle("italic", { icon: "italic", keys: "Ctrl+I" }),
    toggle("underline", { icon: "underline", keys: "Ctrl+U" }),
    colour("fontColor", "textColour", "#000000"),
    colour("fillColor", "fillColour", "#ffffff"),
    borders,
    "-",
    align("left", "alignLeft"),
    align("center", "alignCentre"),
    align("right", "alignRight"),
    toggle("wrapText", { icon: "wrap" }),
    merge,
    "-",
    command({
      label: texts.numbers,
      fields: () => ({ numberFormat: field.choice(texts.numbers, numberFormat, numberFormats) }),
      run: apply,
    }),
  ];
  const entries: Entry[] = [
    command({
      label: texts.ownFormat,
      fields: () => ({
        code: field.text(texts.code, numberFormat, { required: true, hint: texts.codeHint }),
      }),
      // A code left as it was is already in its stored form and goes back untouched. Only a
      // changed one is read by formatFromInput as something typed.
      run: ({ code }) =>
        apply({ numberFormat: code === numberFormat ? code : formatFromInput(code) }),
    }),
    command({
      label: texts.alignment,
      // A vertical alignment other than top or center is shown as bottom. Stored rotations run 0
      // to 90 upwards and then 91 to 180 downwards, so 120 is shown as 90 - 120 = -30. Anything
      // above 180 has no angle in this field and starts at 0.
      fields: () => ({
        verticalAlignment: field.choice(
          texts.level,
          (["top", "center"] as const).find(level => level === style.verticalAlignment) ?? "bottom",
          levelNames,
        ),
        indent: field.number(texts.indent, style.indent ?? 0, { min: 0, max: 250 }),
        angle: field.number(
          texts.rotation,
          textRotation > 180 ? 0 : textRotation > 90 ? 90 - textRotation : textRotation,
          { min: -90, max: 90 },
        ),
      }),
      // Turns the angle back into its stored form: -30 becomes 90 + 30 = 120, while 45 stays 45.
      // The left alignment is added only if the indent isn't 0 and the active cell has no
      // alignment of its own.
      run: ({ angle, ...delta }) =>
        apply({
          ...delta,
          textRotation: angle < 0 ? 90 - angle : angle,
          // An indent counts only from a side.
          ...(delta.indent && !style.horizontalAlignment ? { horizontalAlignment: "left" } : {}),
        }),
    }),
    borders,
    toggle("strikethrough", { keys: "Ctrl+5" }),
    { label: texts.noFill, run: () => apply({ fillColor: null }) },
    {
      label: texts.locked,
      checked: !style.unlocked,
      // The style says unlocked but the delta says locked, so passing the old unlocked value on is
      // what flips it: an unlocked cell gets true, a locked one false.
      run: () => apply({ protectionLocked: !!style.unlocked }),
    },
    { label: texts.clear, run: () => change(clearFormats) },
  ];
  return { tools, entries };
}
