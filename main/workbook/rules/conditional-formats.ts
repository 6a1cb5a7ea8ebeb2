import { recordOf } from "../../common/loose-values.ts";
import {
  childXml,
  editChildren,
  editElement,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { ConditionalFormatError } from "../errors.ts";
import { insertChild, numberAttribute, onlyIfOn } from "../package/elements.ts";
import type { CondFormatRule } from "../records/sheet-states.ts";
import { cellRef } from "../references/a1.ts";
import { worksheetOrder } from "../worksheet/frame.ts";
import { dxfXml, highlightRule, type RuleBody } from "./highlights.ts";
import { followedRule, namedRules, type OldRule, oldRulesIn } from "./old-rules.ts";
import { asText, type PageRule, sqrefOf } from "./page-rule.ts";
import { colorScaleRule, dataBarRule, iconSetRule } from "./scales.ts";

/** Gives the index of a differential format in the stylesheet: of a text, or of one that is there. */
type InternDxf = (dxf: string | number) => number;

/** A rule on its way into the sheet. */
interface PlacedRule {
  readonly sqref: string;
  readonly xml: string;
  /** The old rule that it was. */
  readonly old?: OldRule;
  /** It gets no block of its own. */
  readonly stays?: boolean;
  readonly keepsPriority?: boolean;
}

/**
 * A frame with exactly these conditional formats; of two that disagree, the earlier holds. A rule of the type "stored" is
 * the sheet's own, which the page names by its priority, format and kind there. It keeps all that the page does not know of it.
 */
export function applyConditionalFormats(
  frame: string,
  rules: readonly CondFormatRule[],
  internDxf: InternDxf,
): string {
  const old = oldRulesIn(frame);
  const left = new Set(old);
  const placed = rules.map(rule => {
    const one = placeRule(rule, old, left, internDxf);
    if (one.old) left.delete(one.old);
    return one;
  });
  const lost = left.values().find(({ isLinked }) => isLinked);
  if (lost) throw linkedFault(lost);

  const numbered = withPriorities(placed, childXml(frame, "extLst"));
  const staying = new Map(numbered.flatMap(({ old, xml, stays }) => (stays ? [[old, xml]] : [])));
  let index = 0;
  const kept = editChildren(frame, "conditionalFormatting", block => {
    const rest = editChildren(block, "cfRule", () => staying.get(old[index++]) ?? "");
    return childXml(rest, "cfRule") ? rest : "";
  });
  const blocks = numbered
    .filter(({ stays }) => !stays)
    .map(({ sqref, xml }) => xmlElement("conditionalFormatting", { sqref }, xml))
    .join("");
  return blocks === "" ? kept : insertChild(kept, blocks, worksheetOrder);
}

/** `left` are the old rules of which nothing has come yet. */
function placeRule(
  given: CondFormatRule,
  old: readonly OldRule[],
  left: ReadonlySet<OldRule>,
  internDxf: InternDxf,
): PlacedRule {
  const sqref = sqrefOf(given.ranges);
  const isHere = (rule: OldRule) => left.has(rule) && rule.sqref === sqref;
  if (given.rule.type !== "stored") {
    const twin = old.find(rule => rule.isLinked && isHere(rule) && repeats(given, rule, internDxf));
    return twin
      ? { sqref, xml: twin.xml, old: twin, stays: true, keepsPriority: true }
      : { sqref, xml: ruleXml(given, 0, internDxf) };
  }
  const named = namedRules(given.rule, old);
  const own = named.find(isHere) ?? named.find(rule => left.has(rule)) ?? named[0];
  if (!own) throw new ConditionalFormatError("The sheet has no such conditional format.");
  const [xml, stays] = [followedRule(own, given.rule), isHere(own)];
  if (own.isLinked && !(stays && xml === own.xml)) throw linkedFault(own);
  return { sqref, xml, old: own, stays };
}

/** Numbers rules in their order, around those of the extensions. Who comes late enough keeps the number. */
function withPriorities(rules: readonly PlacedRule[], extensions = ""): PlacedRule[] {
  const taken = new Set(
    extensions
      .matchAll(/<(?:\w+:)?cfRule\s[^>]*?\bpriority=["'](\d+)/g)
      .map(match => Number(match[1])),
  );
  for (const { old, keepsPriority } of rules) if (old && keepsPriority) taken.add(old.priority);
  let last = 0;
  return rules.map(rule => {
    if (rule.keepsPriority) return rule;
    const old = numberAttribute(rule.xml, "priority");
    let priority = Math.max(old, last + 1);
    while (taken.has(priority)) priority++;
    last = priority;
    return priority === old ? rule : { ...rule, xml: withAttributes(rule.xml, { priority }) };
  });
}

function linkedFault({ xml }: OldRule): Error {
  const what = xml.includes('type="dataBar"')
    ? "a data-bar extension format"
    : "extended conditional formatting";
  return new ConditionalFormatError(`This range has ${what} (x14) that cannot be modified yet`);
}

function repeats(given: CondFormatRule, { xml, priority }: OldRule, internDxf: InternDxf): boolean {
  // A page knows a theme's colour only by its value, and a bound that names a cell only as a formula.
  const isThemed = /<color\s[^>]*\btheme=/.test(xml);
  const asPageKnowsIt = (text: string) =>
    (isThemed ? text.replace(/<color\s[^>]*>/g, "") : text).replaceAll(
      'type="formula"',
      'type="num"',
    );
  return (
    asPageKnowsIt(ruleXml(given, priority, internDxf)) ===
    asPageKnowsIt(editElement(xml, "extLst", () => ""))
  );
}

function ruleXml(
  { ranges, stopIfTrue, rule }: CondFormatRule,
  priority: number,
  internDxf: InternDxf,
): string {
  const [first] = ranges;
  if (!first) throw new ConditionalFormatError("A conditional-formatting rule has no ranges.");
  const look = typeof rule.dxfId === "number" ? rule.dxfId : dxfXml(recordOf(rule.style));
  const dxfId = rule.type === "highlightCell" ? internDxf(look) : null;
  const { type, attributes, content } = bodyOf(rule, cellRef(first.startRow, first.startColumn));
  return xmlElement(
    "cfRule",
    { type, dxfId, priority, stopIfTrue: onlyIfOn(stopIfTrue), ...attributes },
    content,
  );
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
