/** Changing the text of the file, and adding new text. */

import type { PdfPoint, PdfTextEdit } from "../../../../bridge/records/pdf.ts";
import { errorOf, Failure } from "../../../../main/common/failures.ts";
import { takingTurns } from "../../../../main/common/turns.ts";
import { failed, notices } from "../../common/index.ts";
import { put, set, state } from "../editor.ts";
import { rectOf, type TextLine } from "../reader/lines.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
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

/** The item with the colour that the file gives its line. Fails, with the reason, for one that cannot be saved. */
export async function checked(item: Text): Promise<Text> {
  const { old } = item;
  if (
    !(await tavri.text.canDraw(item.text, item.font, item.bold, item.italic)) &&
    item.text !== old?.text
  ) {
    throw new Failure("NO_FONT", "No font has these characters.");
  }
  if (!old) return item;
  const edit = textEditOf(item, old);
  if (edit.origin && old.angle && edit.newText)
    throw new Failure("TEXT_NOT_MOVABLE", "A turned text cannot be moved and changed at once.");
  const asked: PdfTextEdit = edit.origin ? { ...edit, translate: [1, 1] } : edit;
  const [check] = await tavri.text.check({ path: state.path ?? "", edits: [asked] });
  if (!check || check.reason !== null) throw errorOf({ ...check, error: check?.reason ?? "" });
  const color = check.baseColor ?? old.color;
  return { ...item, color: edit.newColor ?? color, old: { ...old, color } };
}

/** Opening a text and saving wait for each other: what is typed meanwhile would be gone with the text it belongs to. */
export const textInTurn = takingTurns();

let finishing: Promise<boolean> | undefined;

/** Takes what is being typed among the edits. False when it cannot be: it is told why, and the text stays open. */
export function finishTyping(): Promise<boolean> {
  finishing ??= finish().finally(() => {
    finishing = undefined;
  });
  return finishing;
}

async function finish(): Promise<boolean> {
  const { typing } = state;
  if (!typing) return true;
  const typed = plainText(typing.text);
  const { old } = typing;
  const text = old && typed === plainText(old.text) ? old.text : typed;
  const before = state.edits.items.find((item): item is Text => item.id === typing.id) ?? old;
  try {
    const isChanged = text !== (before?.text ?? "");
    const item = isChanged ? { ...(await checked({ ...typing, text })), isDeleted: !text } : typing;
    if (isChanged) put(item);
    set({ typing: undefined, selected: text ? item : undefined });
    return true;
  } catch (error) {
    notices.problem(failed(texts.textNotChanged, error));
    return false;
  }
}

/** Tone marks that were typed as characters of their own are joined with their letters, as fonts have them. */
export function plainText(typed: string): string {
  return typed.normalize("NFC").replaceAll("\t", " ").trimEnd();
}
