/** Changing the text of the file, and adding new text. */

import type { PdfPoint, PdfTextEdit, PdfTextInsert } from "../../../../bridge/records/pdf.ts";
import { errorOf, Failure } from "../../../../main/common/failures.ts";
import { state } from "../editor.ts";
import { rectOf, type TextLine } from "../reader/lines.ts";
import { tavri } from "../tavri.ts";
import type { Text } from "./items.ts";

/** A line of the file as an item that has not been changed yet. */
export function textOfLine(line: TextLine, pageIndex: number, index: number): Text {
  const { text, origin, angle, size } = line;
  const style = { size, color: [0, 0, 0] as Text["color"], font: "", bold: false, italic: false };
  const old = { ...line, color: style.color, paper: "#fff" };
  return {
    is: "text",
    id: `line ${pageIndex} ${index}`,
    pageIndex,
    text,
    origin,
    angle,
    ...style,
    old,
  };
}

/** What the host is told of a changed line. It can move a text or change it, and place a changed one. */
export function textEditOf(item: Text, old: NonNullable<Text["old"]>): PdfTextEdit {
  const newText = item.isDeleted ? "" : item.text;
  const style = {
    ...(item.size !== old.size && { newFontSize: item.size }),
    ...(String(item.color) !== String(old.color) && { newColor: item.color }),
    ...(item.font && { newFont: item.font }),
    ...(item.bold && { newBold: true }),
    ...(item.italic && { newItalic: true }),
  };
  const edit = {
    pageIndex: item.pageIndex,
    rect: rectOf(old),
    oldText: old.text,
    newText,
    fontSize: old.size,
    ...style,
  };
  const translate: PdfPoint = [item.origin[0] - old.origin[0], item.origin[1] - old.origin[1]];
  if (!translate.some(Boolean)) return edit;
  if (newText === old.text && !Object.keys(style).length) return { ...edit, translate };
  // Without offsets for its lines the host may change the text where it stood.
  return { ...edit, origin: item.origin, lineXOffsets: [0] };
}

export const textInsertOf = (text: Text): PdfTextInsert => ({
  ...text,
  fontSize: text.size,
  rotate: text.angle,
});

/** The item with the colour that the file gives its line. Fails, with the reason, for one that cannot be saved. */
export async function checked(item: Text): Promise<Text> {
  const { old } = item;
  if (
    !(await tavri.text.canDraw(item.text, item.font, item.bold, item.italic)) &&
    item.text !== old?.text
  ) {
    throw new Failure("NO_FONT", "No font has these characters.");
  }
  if (!old) {
    const textInserts = [textInsertOf(item)];
    const obstacle = await tavri.document.tryEdits({ path: state.path ?? "", textInserts });
    if (obstacle) throw errorOf({ ...obstacle, error: obstacle.reason });
    return item;
  }
  const edit = textEditOf(item, old);
  if (edit.origin && old.angle && edit.newText)
    throw new Failure("TEXT_NOT_MOVABLE", "A turned text cannot be moved and changed at once.");
  const asked: PdfTextEdit = edit.origin ? { ...edit, translate: [1, 1] } : edit;
  const [check] = await tavri.text.check({ path: state.path ?? "", edits: [asked] });
  if (!check || check.reason !== null) throw errorOf({ ...check, error: check?.reason ?? "" });
  const color = check.baseColor ?? old.color;
  return { ...item, color: edit.newColor ?? color, old: { ...old, color } };
}
