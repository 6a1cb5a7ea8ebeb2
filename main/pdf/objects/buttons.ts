/** Check boxes and radio buttons: which one is on, and that it shows. */
import type { PdfFormValue } from "../../../bridge/records/pdf.ts";
import { attempt } from "../../common/attempt.ts";
import {
  entriesAt,
  nameOf,
  numbersAt,
  PDFCheckBox,
  type PDFPage,
  type PDFWidgetAnnotation,
} from "../../common/pdf/index.ts";
import { boundsOf, isSameRect } from "../geometry.ts";
import type { ButtonField } from "./fields.ts";
import { borderOf } from "./frames.ts";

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

/** False when it cannot be drawn: it looks as before then. */
export function drawButton(field: ButtonField): boolean {
  const { acroField } = field;
  const stateless = [...acroField.getWidgets().entries()].filter(([, one]) => !one.getOnValue());
  const before = stateless.map(([, { dict }]) => [dict, dict.get(nameOf("AP"))] as const);
  for (const [index, widget] of stateless) {
    const { context } = widget.dict;
    const own = field instanceof PDFCheckBox ? [acroField.getValue(), nameOf("Yes")] : [];
    const on = [widget.getAppearanceState(), ...own].find(state => state && state !== off);
    const looks = context.obj({});
    looks.set(on ?? nameOf(`${index}`), context.obj({}));
    widget.dict.set(nameOf("AP"), context.obj({ N: looks }));
  }
  if (attempt(() => drawAll(field))) return true;
  for (const [dict, look] of before) {
    if (look) dict.set(nameOf("AP"), look);
    else dict.delete(nameOf("AP"));
  }
  return false;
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
    for (const [index, dict] of dicts.entries()) {
      const style = styles[index];
      if (style) dict.set(borderStyle, style);
      else dict.delete(borderStyle);
    }
  }
}
