/** Check boxes and radio buttons: which one is on, and that it shows. */
import type { PdfFormValue } from "../../../bridge/records/pdf.ts";
import { attempt } from "../../common/attempt.ts";
import {
  dictAt,
  entriesAt,
  nameOf,
  numbersAt,
  PDFCheckBox,
  type PDFDict,
  type PDFObject,
  type PDFPage,
  PDFStream,
  type PDFWidgetAnnotation,
} from "../../common/pdf/index.ts";
import { boundsOf, isSameRect } from "../geometry.ts";
import { type ButtonField, setOrDelete } from "./fields.ts";
import { borderOf, hasFrame } from "./frames.ts";

const off = nameOf("Off");
const borderStyle = nameOf("BS");

/**
 * Turns the button on that was pressed, and the others off. Check boxes of one value go together, radio buttons only
 * where the form says so.
 */
export function press(field: ButtonField, value: PdfFormValue, pages: readonly PDFPage[]): void {
  const { acroField } = field;
  // A button has no state for being on until it has a look for it.
  if (acroField.getWidgets().some(widget => !widget.getOnValue())) drawButton(field);
  const pressed = pressedOf(field, value, pages);
  const on = pressed?.getOnValue() ?? off;
  const goTogether = field instanceof PDFCheckBox || !field.isMutuallyExclusive();
  acroField.dict.set(nameOf("V"), on);
  for (const widget of acroField.getWidgets()) {
    const isOn = widget.dict === pressed?.dict || (goTogether && widget.getOnValue() === on);
    widget.setAppearanceState(isOn ? on : off);
  }
}

/** Of several fields with one name, only one has the button itself; the others have one of its value, or none. */
function pressedOf(
  field: ButtonField,
  { value = "", checked = value !== "", button }: PdfFormValue,
  pages: readonly PDFPage[],
): PDFWidgetAnnotation | undefined {
  if (!checked) return undefined;
  const widgets = field.acroField.getWidgets();
  const stands = ({ dict }: PDFWidgetAnnotation) =>
    button !== undefined &&
    isSameRect(boundsOf(numbersAt(dict, "Rect")), button.rect) &&
    entriesAt(pages[button.pageIndex]?.node, "Annots").some(
      entry => dict.context.lookup(entry) === dict,
    );
  const exported = field.acroField.getExportValues()?.map(one => one.decodeText()) ?? [];
  return (
    widgets.find(stands) ??
    widgets[exported.lastIndexOf(value)] ??
    widgets.find(widget => widget.getOnValue()?.decodeText() === value) ??
    (field instanceof PDFCheckBox ? widgets[0] : undefined)
  );
}

/** Whether one of the pictures that a button names is none. Readers that draw buttons themselves also frame one that is off. */
export function lacksState(box: PDFDict, isLeftToReaders: boolean): boolean {
  const looks = looksOf(box);
  if (!looks) return false;
  const isFramed = !isLeftToReaders || looks.has(off) || !hasFrame(box);
  return !isFramed || looks.keys().some(state => !isPicture(looks.lookup(state)));
}

const looksOf = (box: PDFDict) => dictAt(dictAt(box, "AP"), "N");
/** Without a box around it nothing of a picture shows. */
const isPicture = (look: PDFObject | undefined) =>
  look instanceof PDFStream && numbersAt(look.dict, "BBox").length === 4;

/** Keeps the pictures that the field has. False when it cannot be drawn: it looks as before then. */
export function drawButton(field: ButtonField): boolean {
  const { acroField } = field;
  const boxes = acroField.getWidgets();
  const before = boxes.map(({ dict }) => [dict, dict.get(nameOf("AP")), looksOf(dict)] as const);
  for (const [index, box] of boxes.entries()) {
    if (box.getOnValue()) continue;
    const { context } = box.dict;
    const own = field instanceof PDFCheckBox ? [acroField.getValue(), nameOf("Yes")] : [];
    const on = [box.getAppearanceState(), ...own].find(state => state && state !== off);
    const looks = context.obj({});
    looks.set(on ?? nameOf(`${index}`), context.obj({}));
    box.dict.set(nameOf("AP"), context.obj({ N: looks }));
  }
  const isDrawn = attempt(() => drawAll(field)) ?? false;
  for (const [dict, look, own] of before) {
    if (!isDrawn) setOrDelete(dict, nameOf("AP"), look);
    else
      for (const [state, picture] of own?.entries() ?? [])
        if (isPicture(own?.lookup(state))) looksOf(dict)?.set(state, picture);
  }
  return isDrawn;
}

/** The library knows a border's width only where a field has a style for it. */
function drawAll(field: ButtonField): true {
  const dicts = field.acroField.getWidgets().map(({ dict }) => dict);
  const styles = dicts.map(dict => dict.get(borderStyle));
  for (const dict of dicts) dict.set(borderStyle, dict.context.obj({ W: borderOf(dict).width }));
  try {
    field.defaultUpdateAppearances();
    return true;
  } finally {
    for (const [index, dict] of dicts.entries()) setOrDelete(dict, borderStyle, styles[index]);
  }
}
