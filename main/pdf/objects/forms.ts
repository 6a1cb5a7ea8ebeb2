import type { PdfFormValue } from "../../../bridge/records/pdf.ts";
import {
  dictAt,
  nameOf,
  PDFBool,
  type PDFCheckBox,
  type PDFDocument,
  PDFDropdown,
  type PDFFont,
  type PDFForm,
  PDFHexString,
  PDFOptionList,
  type PDFRadioGroup,
  type PDFTextField,
  StandardFonts,
} from "../../common/pdf/index.ts";

type ChoiceField = PDFDropdown | PDFOptionList;
type WrittenField = PDFTextField | ChoiceField;

/** Fills fields and draws them anew. One that cannot be drawn is left to the reader. Fails for a field that is not there. */
export async function fillFormFields(document: PDFDocument, values: readonly PdfFormValue[]) {
  const form = document.getForm();
  // Readers that know this second description of the form would show its old values.
  form.deleteXFA();
  const written = values.flatMap(value => fill(form, value) ?? []);
  if (!written.length) return;
  const font = await fontFor(document, written.map(shownIn).join("")).catch(() => undefined);
  for (const field of written) {
    if (font && draw(field, font)) continue;
    form.acroForm.dict.set(nameOf("NeedAppearances"), PDFBool.True);
    for (const widget of field.acroField.getWidgets()) widget.dict.delete(nameOf("AP"));
  }
}

function fill(form: PDFForm, { kind, name, value = "", checked }: PdfFormValue) {
  if (kind === "text") {
    const field = form.getTextField(name);
    field.setText(value);
    return field;
  }
  if (kind === "choice") {
    const field = form.getField(name);
    if (!(field instanceof PDFDropdown || field instanceof PDFOptionList)) return undefined;
    select(field, value);
    return field;
  }
  if (kind === "radio") {
    const group = form.getRadioGroup(name);
    if (!value) group.clear();
    else if (group.getOptions().includes(value) || !setState(group, value)) group.select(value);
    return undefined;
  }
  const box = form.getCheckBox(name);
  if (!checked) box.uncheck();
  else if (!setState(box, value)) box.check();
  if (box.needsAppearancesUpdate()) box.defaultUpdateAppearances();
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
