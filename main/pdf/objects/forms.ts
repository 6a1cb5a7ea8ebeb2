/*
 * Stores values in form fields by full name and then has the fields redrawn in one go. The list of
 * fields is completed first, then a value goes to all fields of its name, and drawing comes last
 * because it reads what was stored. An error midway leaves earlier values set and nothing redrawn.
 */
import type { PdfFormValue } from "../../../bridge/records/pdf.ts";
import {
  nameOf,
  type PDFDocument,
  PDFDropdown,
  PDFOptionList,
  type PDFPage,
  PDFRadioGroup,
  PDFTextField,
  pagesOf,
} from "../../common/pdf/index.ts";
import { press } from "./buttons.ts";
import { type ButtonField, type FormField, formFields, isButton, topFieldsOf } from "./fields.ts";
import { drawFields, select } from "./looks.ts";

/** Fills fields and draws them anew. Fails for a field that is not there. */
export async function fillFormFields(document: PDFDocument, values: readonly PdfFormValue[]) {
  const form = document.getForm();
  // Readers that know this second description of the form would show its old values.
  form.deleteXFA();
  form.acroForm.dict.set(nameOf("Fields"), document.context.obj(topFieldsOf(document)));

  const [fields, pages] = [formFields(document), pagesOf(document)];
  const filled = values.flatMap(value => {
    const named = fields.get(value.name);
    if (!named) throw new Error(`pdf: there is no form field "${value.name}"`);
    for (const field of named) fill(field, value, pages);
    return named;
  });
  await drawFields(document, fields, new Set(filled));
}

function fill(field: FormField, value: PdfFormValue, pages: readonly PDFPage[]): void {
  // Without chosen, the text is the single choice: "a" gives ["a"], and empty text gives [], which
  // clears the selection.
  const { kind, name, value: text = "", chosen = text ? [text] : [] } = value;
  if (kind === "text" && field instanceof PDFTextField) {
    // A limit of 0 would leave no room for a letter; other limits stay.
    if (field.getMaxLength() === 0) field.removeMaxLength();
    field.setText(text);
  } else if (isButton(field) && takesPress(field, kind)) {
    press(field, value, pages);
  } else if (kind !== "choice") {
    throw new Error(`pdf: the field "${name}" takes no such value`);
  } else if (field instanceof PDFDropdown || field instanceof PDFOptionList) select(field, chosen);
}

const takesPress = (field: ButtonField, kind: string) =>
  field instanceof PDFRadioGroup ? kind === "radio" : !["text", "choice", "radio"].includes(kind);
