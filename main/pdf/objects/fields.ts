/** The fields of a form, whatever its file has made of them. */
import { attempt } from "../../common/attempt.ts";
import {
  createPDFAcroField,
  dictAt,
  entriesAt,
  fieldsOn,
  numbersAt,
  PDFAcroCheckBox,
  PDFAcroComboBox,
  PDFAcroListBox,
  PDFAcroRadioButton,
  PDFAcroText,
  PDFCheckBox,
  PDFDict,
  type PDFDocument,
  PDFDropdown,
  type PDFName,
  type PDFObject,
  PDFOptionList,
  type PDFPage,
  PDFRadioGroup,
  PDFRef,
  PDFTextField,
  type PDFWidgetAnnotation,
  pagesOf,
  textAt,
} from "../../common/pdf/index.ts";

export type ChoiceField = PDFDropdown | PDFOptionList;
export type WrittenField = PDFTextField | ChoiceField;
export type ButtonField = PDFCheckBox | PDFRadioGroup;
export type FormField = WrittenField | ButtonField;

/**
 * What is not a button is a WrittenField to the compiler, so a new kind of field must be placed on
 * one side here.
 */
export function isButton(field: FormField): field is ButtonField {
  return field instanceof PDFCheckBox || field instanceof PDFRadioGroup;
}

/** The boxes in which a page shows the field. Some fields have none. */
export function boxesOf({ acroField }: FormField): PDFWidgetAnnotation[] {
  return acroField.getWidgets().filter(({ dict }) => numbersAt(dict, "Rect").length === 4);
}

export function isOnOneOf(field: FormField, pages: readonly PDFPage[]): boolean {
  // Annots may hold references, so they are looked up first; the comparison is then by identity of
  // the dictionaries, not by their content.
  const shown = new Set(
    pages.flatMap(({ node }) => entriesAt(node, "Annots").map(one => node.context.lookup(one))),
  );
  return boxesOf(field).some(({ dict }) => shown.has(dict));
}

/** Readers also show the fields that the form has forgotten to list. */
export function topFieldsOf(document: PDFDocument): PDFObject[] {
  const listed = entriesAt(dictAt(document.catalog, "AcroForm"), "Fields");
  // Listed fields come first and keep their order. The set drops a field that is both listed and
  // found on a page.
  return [...new Set(listed).union(fieldsOn(pagesOf(document)))];
}

/** The fields that can be filled, by their full names. What has no type is passed over. */
export function formFields(document: PDFDocument): Map<string, FormField[]> {
  const { context } = document;
  const found = new Map<string, FormField[]>();
  const seen = new Set<PDFObject>();
  const visit = (ref: PDFObject, above: string) => {
    const dict = context.lookup(ref);
    // A field reached twice, through a loop of Kids or a second listing, is taken once.
    // Dictionaries that are not behind a reference are passed over.
    if (!(dict instanceof PDFDict) || !(ref instanceof PDFRef) || seen.has(ref)) return;
    seen.add(ref);
    // A field "b" under "a" becomes "a.b"; one without a name of its own adds no dot and keeps the
    // name above.
    const name = [above, textAt(dict, "T")].filter(Boolean).join(".");
    // Kids with a name are fields themselves; those without are only boxes of this field. A field
    // with named kids is therefore just a step in the path and is not filled itself.
    const inner = entriesAt(dict, "Kids").filter(entry => {
      const kid = context.lookup(entry);
      return kid instanceof PDFDict && textAt(kid, "T");
    });
    for (const kid of inner) visit(kid, name);
    const field = inner.length ? undefined : attempt(() => fieldOf(document, dict, ref));
    // Separate fields may share a full name, so they are gathered in a list rather than replaced.
    if (field) found.set(name, [...(found.get(name) ?? []), field]);
  };
  for (const top of topFieldsOf(document)) visit(top, "");
  return found;
}

function fieldOf(document: PDFDocument, dict: PDFDict, ref: PDFRef): FormField | undefined {
  const field = createPDFAcroField(dict, ref);
  if (field instanceof PDFAcroText) return PDFTextField.of(field, ref, document);
  if (field instanceof PDFAcroComboBox) return PDFDropdown.of(field, ref, document);
  if (field instanceof PDFAcroListBox) return PDFOptionList.of(field, ref, document);
  if (field instanceof PDFAcroCheckBox) return PDFCheckBox.of(field, ref, document);
  if (field instanceof PDFAcroRadioButton) return PDFRadioGroup.of(field, ref, document);
  // Other types, such as signatures and push buttons, end here and do not enter the map.
  return undefined;
}

export function setOrDelete(dict: PDFDict, key: PDFName, value: PDFObject | undefined): void {
  if (value) dict.set(key, value);
  else dict.delete(key);
}
