import { recordOf } from "../../common/loose-values.ts";
import {
  childXml,
  childXmls,
  editChildren,
  editElement,
  ownAttribute,
  xmlElement,
} from "../../common/xml/patch.ts";
import { ConditionalFormatError } from "../errors.ts";
import { insertChild, onlyIfOn } from "../package/elements.ts";
import type { CondFormatRule } from "../records/sheet-states.ts";
import { cellRef } from "../references/a1.ts";
import { worksheetOrder } from "../worksheet/frame.ts";
import { dxfXml, highlightRule, type RuleBody } from "./highlights.ts";
import { asText, type PageRule, sqrefOf } from "./page-rule.ts";
import { colorScaleRule, dataBarRule, iconSetRule } from "./scales.ts";

/** Gives the index of a differential format in the stylesheet. */
type InternDxf = (dxfXml: string) => number;

const isLinked = (block: string) => block.includes("<extLst");

/**
 * A frame with exactly these conditional formats. A block that goes on in the sheet's extensions cannot be
 * written anew: it stays when a rule repeats it, and fails the save otherwise.
 */
export function applyConditionalFormats(
  frame: string,
  rules: readonly CondFormatRule[],
  internDxf: InternDxf,
): string {
  const kept = editChildren(frame, "conditionalFormatting", block =>
    isLinked(block) ? block : "",
  );
  const unmatched = childXmls(kept, "conditionalFormatting");
  const taken = new Set(
    kept.matchAll(/<(?:\w+:)?cfRule\s[^>]*?\bpriority=["'](\d+)/g).map(match => Number(match[1])),
  );
  let priority = 0;
  let blocks = "";
  for (const rule of rules) {
    const twin = unmatched.find(
      block =>
        ownAttribute(block, "sqref") === sqrefOf(rule.ranges) && repeats(rule, block, internDxf),
    );
    if (twin) {
      unmatched.splice(unmatched.indexOf(twin), 1);
      continue;
    }
    do priority++;
    while (taken.has(priority));
    blocks += blockXml(rule, priority, internDxf);
  }
  if (unmatched[0]) {
    const what = unmatched[0].includes('type="dataBar"')
      ? "a data-bar extension format"
      : "extended conditional formatting";
    throw new ConditionalFormatError(`This range has ${what} (x14) that cannot be modified yet`);
  }
  return blocks === "" ? kept : insertChild(kept, blocks, worksheetOrder);
}

function repeats(rule: CondFormatRule, block: string, internDxf: InternDxf): boolean {
  const priority = Number(ownAttribute(childXml(block, "cfRule"), "priority"));
  // A page knows a theme's colour only by its value, and a bound that names a cell only as a formula.
  const isThemed = /<color\s[^>]*\btheme=/.test(block);
  const asPageKnowsIt = (xml: string) =>
    (isThemed ? xml.replace(/<color\s[^>]*>/g, "") : xml).replaceAll(
      'type="formula"',
      'type="num"',
    );
  return (
    asPageKnowsIt(blockXml(rule, priority, internDxf)) ===
    asPageKnowsIt(editElement(block, "extLst", () => ""))
  );
}

function blockXml(
  { ranges, stopIfTrue, rule }: CondFormatRule,
  priority: number,
  internDxf: InternDxf,
): string {
  const [first] = ranges;
  if (!first) throw new ConditionalFormatError("A conditional-formatting rule has no ranges.");
  const dxfId = rule.type === "highlightCell" ? internDxf(dxfXml(recordOf(rule.style))) : null;
  const { type, attributes, content } = bodyOf(rule, cellRef(first.startRow, first.startColumn));
  const cfRule = xmlElement(
    "cfRule",
    { type, dxfId, priority, stopIfTrue: onlyIfOn(stopIfTrue), ...attributes },
    content,
  );
  return xmlElement("conditionalFormatting", { sqref: sqrefOf(ranges) }, cfRule);
}

function bodyOf(rule: PageRule, anchor: string): RuleBody {
  switch (rule.type) {
    case "highlightCell":
      return highlightRule(rule, anchor);
    case "colorScale":
      return colorScaleRule(rule);
    case "dataBar":
      return dataBarRule(rule);
    case "iconSet":
      return iconSetRule(rule);
    default:
      throw new ConditionalFormatError(
        `Unsupported conditional-formatting rule type "${asText(rule.type)}".`,
      );
  }
}
