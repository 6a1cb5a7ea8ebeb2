import type { DocxRun, DocxRunLink } from "../model/index.ts";
import { firstChild, serializeNode, type XmlElement } from "../xml/nodes.ts";
import { defined, notEmpty, oneOf } from "../xml/values.ts";

/** Fields that tell something about the document itself. */
const DOC_INFO_FIELD_KINDS =
  /^\s*(?:DATE|TIME|CREATEDATE|SAVEDATE|NUMPAGES|FILENAME|AUTHOR|PAGE)\b/;

/** A field of which the begin has been met and the end has not. */
export interface OpenField {
  readonly begin: XmlElement;
  instruction: string;
  readonly result: DocxRun[];
  /** How many fields are open: this one and those inside it. */
  depth: number;
  /** The depths of those whose result has not begun. What is met is shown only while there is none. */
  readonly beforeResult: Set<number>;
}

export function isCheckboxInstruction(instruction: string): boolean {
  return instruction.trim() === "FORMCHECKBOX";
}

/** Whether a field can be kept as runs of its paragraph. */
export function isInlineInstruction(instruction: string): boolean {
  return (
    /^\s*(?:XE[\s"]|REF\s)/.test(instruction) ||
    DOC_INFO_FIELD_KINDS.test(instruction) ||
    isCheckboxInstruction(instruction) ||
    parseHyperlinkInstruction(instruction) !== undefined
  );
}

/** The link of a HYPERLINK field that has a target, perhaps a tooltip, and nothing else. */
function parseHyperlinkInstruction(instruction: string): DocxRunLink | undefined {
  const [, href, tooltip] =
    /^HYPERLINK\s+"([^"\\]+)"(?:\s*\\o\s+"([^"]*)")?$/.exec(instruction.trim()) ?? [];
  return href ? defined({ href, tooltip: notEmpty(tooltip) }) : undefined;
}

/** The runs that a finished field shows. `deleted`: a tracked change took the whole field away. */
export function runsOfField(
  { begin, instruction, result }: OpenField,
  deleted: boolean,
): DocxRun[] {
  const text = result.map(run => (run.del && !deleted ? "" : run.text)).join("");
  const term = /^\s*XE\s+(?:"([^"]*)"|(\S+))/.exec(instruction);
  if (term) return [{ text: "", xeTerm: term[1] ?? term[2] }];
  const reference = /^\s*REF\s+(?:"([^"]+)"|([^\s\\]+))/.exec(instruction);
  const refField = reference?.[1] ?? reference?.[2];
  if (refField) return [{ text: text || refField, refField, refInstr: instruction }];
  const link = parseHyperlinkInstruction(instruction);
  if (link)
    return (result.length > 0 ? result : [{ text: link.href }]).map(run => ({ ...run, link }));
  if (isCheckboxInstruction(instruction)) return checkboxRuns(begin);
  return DOC_INFO_FIELD_KINDS.test(instruction)
    ? [{ text: text || " ", instrField: instruction.trim() }]
    : result;
}

function checkboxRuns(begin: XmlElement): DocxRun[] {
  const box = firstChild(begin, "w:fldChar", "w:ffData", "w:checkBox");
  if (!box) return [];
  return [
    { text: shownCheckBox(box), instrField: "FORMCHECKBOX", fldBeginXml: serializeNode(begin) },
  ];
}

/** A tick box of an old form, as it shows. */
export function shownCheckBox(box: XmlElement): string {
  const state = firstChild(box, "w:checked") ?? firstChild(box, "w:default");
  return state && oneOf(state.attributes["w:val"] ?? "1", "1", "true", "on") ? "☒" : "☐";
}
