import type { PdfFormValue } from "../../../bridge/records/pdf.ts";
import {
  dictAt,
  entriesAt,
  fieldsOn,
  nameOf,
  PDFBool,
  PDFCheckBox,
  type PDFDocument,
  PDFDropdown,
  type PDFField,
  type PDFFont,
  PDFHexString,
  PDFOptionList,
  PDFRadioGroup,
  PDFTextField,
  pagesOf,
  StandardFonts,
} from "../../common/pdf/index.ts";

type ChoiceField = PDFDropdown | PDFOptionList;
type WrittenField = PDFTextField | ChoiceField;

/** Fills fields and draws them anew. One that cannot be drawn is left to the reader. Fails for a field that is not there. */
export async function fillFormFields(document: PDFDocument, values: readonly PdfFormValue[]) {
  const form = document.getForm();
  // Readers that know this second description of the form would show its old values.
  form.deleteXFA();
  // Readers also show the fields that the form has forgotten to list.
  const { dict } = form.acroForm;
  const listed = new Set(entriesAt(dict, "Fields")).union(fieldsOn(pagesOf(document)));
  dict.set(nameOf("Fields"), document.context.obj([...listed]));

  const fields = form.getFields();
  const named = Map.groupBy(fields, field => field.getName());
  const written = values.flatMap(value =>
    (named.get(value.name) ?? [form.getField(value.name)]).flatMap(
      field => fill(field, value) ?? [],
    ),
  );
  if (!written.length) return;
  const font = await fontFor(document, written.map(shownIn).join("")).catch(() => undefined);
  const undrawn = written.filter(field => !font || !draw(field, font));
  for (const { dict } of undrawn.flatMap(field => field.acroField.getWidgets()))
    dict.delete(nameOf("AP"));
  // A reader that is asked to draw the fields does so with the form's own font, which may lack their letters.
  if (undrawn.length) dict.set(nameOf("NeedAppearances"), PDFBool.True);
  else if (!fields.some(lacksLook)) dict.delete(nameOf("NeedAppearances"));
}

function lacksLook({ acroField }: PDFField): boolean {
  const isEmpty = /^(\(\)|<(feff)?>|\/Off|undefined)$/i.test(String(acroField.V()));
  return !isEmpty && acroField.getWidgets().some(({ dict }) => !dictAt(dict, "AP"));
}

/** Gives the field when its text has to be drawn. */
function fill(
  field: PDFField,
  { kind, value = "", checked }: PdfFormValue,
): WrittenField | undefined {
  if (kind === "text" && field instanceof PDFTextField) {
    if (field.getMaxLength() === 0) field.removeMaxLength();
    field.setText(value);
    return field;
  }
  if (kind === "choice" && (field instanceof PDFDropdown || field instanceof PDFOptionList)) {
    select(field, value);
    return field;
  }
  if (field instanceof PDFRadioGroup && kind === "radio") {
    if (field.getOptions().includes(value)) field.select(value);
    // Of several fields with one name, only one has the chosen button.
    else if (!setState(field, value)) field.clear();
  } else if (field instanceof PDFCheckBox && !["text", "choice", "radio"].includes(kind)) {
    if (!checked) field.uncheck();
    else if (!setState(field, value)) field.check();
    if (field.needsAppearancesUpdate()) field.defaultUpdateAppearances();
  } else if (kind !== "choice")
    throw new Error(`pdf: the field "${field.getName()}" takes no such value`);
  return undefined;
}

/** Turns on the buttons of that name, and the others off; false when none has it. */
function setState({ acroField }: PDFCheckBox | PDFRadioGroup, state: string): boolean {
  const widgets = acroField.getWidgets();
  const on = widgets.map(widget => widget.getOnValue()).find(name => name?.decodeText() === state);
  if (!on) return false;
  acroField.dict.set(nameOf("V"), on);
  for (const widget of widgets)
    widget.setAppearanceState(widget.getOnValue() === on ? on : nameOf("Off"));
  return true;
}

function select({ acroField: { dict } }: ChoiceField, value: string): void {
  dict.delete(nameOf("I"));
  if (value) dict.set(nameOf("V"), PDFHexString.fromText(value));
  else dict.delete(nameOf("V"));
}

function shownIn(field: WrittenField): string {
  if ("getText" in field) return field.acroField.getValue()?.decodeText() ?? "";
  return [...field.getOptions(), ...field.getSelected()].join("");
}

/** The standard fonts have no Vietnamese, nor most other scripts. */
async function fontFor(document: PDFDocument, text: string): Promise<PDFFont> {
  if (/^[ -~\r\n]*$/.test(text)) return document.embedStandardFont(StandardFonts.Helvetica);
  const [{ fontForEdit }, { default: fontkit }] = await Promise.all([
    import("../fonts/choose.ts"),
    import("@cantoo/fontkit"),
  ]);
  document.registerFontkit(fontkit);
  const programme = await fontForEdit(undefined, { newFont: "arial" }, `${text} `);
  // A ligature could not be read back as its letters.
  return document.embedFont(programme, { features: { liga: false } });
}

function draw(field: WrittenField, font: PDFFont): boolean {
  const dicts = [field.acroField, ...field.acroField.getWidgets()].map(({ dict }) => dict);
  // The next reader must type with the form's own font, and a choice is drawn by its label but stored by its value.
  const kept = dicts.flatMap(dict =>
    ["DA", "V"].map(nameOf).map(key => ({ dict, key, value: dict.get(key) })),
  );
  try {
    if (!("getText" in field)) select(field, labelOfChoice(field));
    // Old appearances may be shared with other fields.
    for (const dict of dicts) if (dictAt(dict, "AP")) dict.delete(nameOf("AP"));
    field.defaultUpdateAppearances(font);
    return true;
  } catch {
    return false;
  } finally {
    for (const { dict, key, value } of kept) {
      if (value) dict.set(key, value);
      else dict.delete(key);
    }
  }
}

function labelOfChoice(field: ChoiceField): string {
  const [chosen = ""] = field.getSelected();
  const option = field.acroField.getOptions().find(({ value }) => value.decodeText() === chosen);
  return option?.display?.decodeText() ?? chosen;
}
