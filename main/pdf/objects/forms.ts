import type { PdfFormValue } from "../../../bridge/records/pdf.ts";
import {
  nameOf,
  PDFCheckBox,
  type PDFDocument,
  PDFDropdown,
  PDFOptionList,
  PDFRadioGroup,
  PDFTextField,
} from "../../common/pdf/index.ts";
import { type ButtonField, type FormField, formFields, topFieldsOf } from "./fields.ts";
import { drawFields, select } from "./looks.ts";

/** Fills fields and draws them anew. Fails for a field that is not there. */
export async function fillFormFields(document: PDFDocument, values: readonly PdfFormValue[]) {
  const form = document.getForm();
  // Readers that know this second description of the form would show its old values.
  form.deleteXFA();
  form.acroForm.dict.set(nameOf("Fields"), document.context.obj(topFieldsOf(document)));

  const fields = formFields(document);
  const filled = values.flatMap(value => {
    const named = fields.get(value.name);
    if (!named) throw new Error(`pdf: there is no form field "${value.name}"`);
    for (const field of named) fill(field, value);
    return named;
  });
  await drawFields(document, fields, new Set(filled));
}

function fill(field: FormField, { kind, name, value = "", checked }: PdfFormValue): void {
  if (kind === "text" && field instanceof PDFTextField) {
    if (field.getMaxLength() === 0) field.removeMaxLength();
    field.setText(value);
  } else if (kind === "radio" && field instanceof PDFRadioGroup) {
    if (field.getOptions().includes(value)) field.select(value);
    // Of several fields with one name, only one has the chosen button.
    else if (!setState(field, value)) field.clear();
  } else if (field instanceof PDFCheckBox && !["text", "choice", "radio"].includes(kind)) {
    if (!checked) field.uncheck();
    else if (!setState(field, value)) field.check();
  } else if (kind !== "choice") {
    throw new Error(`pdf: the field "${name}" takes no such value`);
  } else if (field instanceof PDFDropdown || field instanceof PDFOptionList) select(field, value);
}

/** Turns on the buttons of that name, and the others off; false when none has it. */
function setState({ acroField }: ButtonField, state: string): boolean {
  const widgets = acroField.getWidgets();
  const on = widgets.map(widget => widget.getOnValue()).find(name => name?.decodeText() === state);
  if (!on) return false;
  acroField.dict.set(nameOf("V"), on);
  for (const widget of widgets)
    widget.setAppearanceState(widget.getOnValue() === on ? on : nameOf("Off"));
  return true;
}
