import type { PdfRect } from "../../../../bridge/records/pdf.ts";
import { isSameRect } from "../../../../main/pdf/geometry.ts";
import { signedFieldText } from "../../../../main/pdf/signed-field.ts";
import type { SavedMark } from "../edits/items.ts";

/** One box of a form. Several may belong to one field. */
export interface Widget {
  readonly id: string;
  readonly kind: "text" | "choice" | "radio" | "check" | "signature";
  readonly name: string;
  readonly label: string;
  readonly rect: PdfRect;
  readonly value: string;
  /** Of a list in which several choices may be on. */
  readonly takesSeveral: boolean;
  readonly chosen: readonly string[];
  /** Of a button: the field's value while this one is on. */
  readonly onValue: string;
  /** Whether the file has this button pressed. */
  readonly isOn: boolean;
  /** Whether the page's picture shows what the file has in it. */
  readonly isDrawn: boolean;
  readonly options: readonly { readonly exportValue: string; readonly displayValue: string }[];
  readonly isMultiline: boolean;
  readonly isPassword: boolean;
  readonly maxLength: number | undefined;
  /** In points; undefined where the text is to fit its box. */
  readonly fontSize: number | undefined;
}

/** Leads to an address, or to a place in the file. */
export interface Link {
  readonly id: string;
  readonly rect: PdfRect;
  readonly url?: string;
  readonly dest?: string | unknown[];
}

export interface Annotations {
  /** The markups and notes that can be changed. */
  readonly marks: readonly SavedMark[];
  /** The boxes that can be filled in. */
  readonly widgets: readonly Widget[];
  readonly links: readonly Link[];
}

/** As the library tells of an annotation. */
interface Found extends Link {
  subtype: string;
  contentsObj?: { str: string };
  titleObj?: { str: string };
  hasAppearance?: boolean;
  textContent?: string[];
  inReplyTo?: string;
  fieldType?: string;
  fieldName?: string;
  alternativeText?: string;
  fieldValue?: string | string[] | null;
  exportValue?: string;
  buttonValue?: string;
  options?: Widget["options"];
  checkBox?: boolean;
  radioButton?: boolean;
  multiSelect?: boolean;
  multiLine?: boolean;
  password?: boolean;
  maxLen?: number;
  defaultAppearanceData?: { fontSize: number };
  readOnly?: boolean;
  hidden?: boolean;
}

const subtypes: Record<string, string> = {
  Highlight: "highlight",
  Underline: "underline",
  StrikeOut: "strikeout",
  Text: "note",
};
const fieldKinds: Record<string, Widget["kind"]> = { Tx: "text", Ch: "choice", Sig: "signature" };

/** Radio buttons may have one value: then only their looks tell which is pressed. */
export function hasTwins(all: readonly Found[]): boolean {
  const pressed = all.filter(
    found => found.radioButton && onValueOf(found) === fieldValueOf(found),
  );
  return new Set(pressed.map(({ fieldName }) => fieldName)).size < pressed.length;
}

/** Some programs fill a field and leave its drawing empty: whether this one shows a text is still to be found out. */
export const mayBeUnseen = (found: Found): boolean =>
  /^(?:Tx|Ch)$/.test(found.fieldType ?? "") &&
  fieldValueOf(found) !== "" &&
  !found.textContent?.join("");

/**
 * `pressed` are the boxes of the buttons that look so, where their values do not tell, and `seen` the fields that show a
 * text, among those that may not.
 */
export function annotationsOf(
  all: readonly Found[],
  pageIndex: number,
  seen: ReadonlySet<string>,
  pressed?: readonly PdfRect[],
): Annotations {
  const said = new Set(all.map(found => found.contentsObj?.str));
  const isOpen = ({ name }: Widget) => !said.has(signedFieldText(name));
  return {
    marks: all.flatMap(found => markOf(found, pageIndex) ?? []),
    widgets: all.flatMap(found => widgetOf(found, seen, pressed) ?? []).filter(isOpen),
    links: all.filter(({ subtype, url, dest }) => subtype === "Link" && (url || dest)),
  };
}

function markOf(found: Found, pageIndex: number): SavedMark | undefined {
  const subtype = subtypes[found.subtype];
  if (!subtype) return undefined;
  const contents = found.contentsObj?.str ?? "";
  return {
    is: "saved",
    id: found.id,
    pageIndex,
    subtype,
    objNum: Number.parseInt(found.id, 10) || 0,
    rect: found.rect,
    contents,
    oldContents: contents,
    author: found.titleObj?.str ?? "",
    answers: found.inReplyTo ?? undefined,
    isDrawn: subtype !== "note" || found.hasAppearance === true,
  };
}

const fieldValueOf = ({ fieldValue }: Found) => [fieldValue ?? []].flat()[0] ?? "";
const onValueOf = ({ exportValue, buttonValue }: Found) => exportValue ?? buttonValue ?? "";

function widgetOf(
  found: Found,
  seen: ReadonlySet<string>,
  pressed?: readonly PdfRect[],
): Widget | undefined {
  const button = found.checkBox ? "check" : found.radioButton ? "radio" : undefined;
  const kind = button ?? fieldKinds[found.fieldType ?? ""];
  if (!kind || !found.fieldName || found.readOnly || found.hidden) return undefined;
  const [value, onValue] = [fieldValueOf(found), onValueOf(found)];
  const isEmpty = !button && value === "";
  const looksPressed = !pressed || pressed.some(box => isSameRect(box, found.rect));
  return {
    id: found.id,
    kind,
    name: found.fieldName,
    label: found.alternativeText || found.fieldName,
    rect: found.rect,
    value,
    takesSeveral: kind === "choice" && found.multiSelect === true,
    chosen: [found.fieldValue ?? []].flat(),
    onValue,
    isOn: value !== "" && value === onValue && (kind !== "radio" || looksPressed),
    isDrawn:
      isEmpty || (found.hasAppearance === true && (!mayBeUnseen(found) || seen.has(found.id))),
    options: found.options ?? [],
    isMultiline: found.multiLine === true,
    isPassword: found.password === true,
    maxLength: found.maxLen || undefined,
    fontSize: found.defaultAppearanceData?.fontSize || undefined,
  };
}
