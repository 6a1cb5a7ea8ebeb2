import {
  childXmls,
  editChildren,
  editElements,
  ownAttribute,
  replaceContent,
  withAttributes,
} from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { numberAttribute, textOf } from "../package/elements.ts";
import { parseRangeList } from "../references/a1.ts";
import { storedFormula } from "../references/stored-formula.ts";
import { asText, type PageRule, sqrefOf } from "./page-rule.ts";

/** A conditional format as it stands in the sheet. */
export interface OldRule {
  readonly xml: string;
  readonly priority: number;
  readonly sqref: string;
  /** It goes on in the sheet's extensions, so it can only stay as it is. */
  readonly isLinked: boolean;
}

/** The rules of all blocks, in their order. */
export function oldRulesIn(frame: string): OldRule[] {
  return childXmls(frame, "conditionalFormatting").flatMap(block => {
    const sqref = sqrefOf(parseRangeList(ownAttribute(block, "sqref")));
    return childXmls(block, "cfRule").map(xml => ({
      xml,
      priority: numberAttribute(xml, "priority"),
      sqref,
      isLinked: xml.includes("<extLst"),
    }));
  });
}

/** The old rules that a page may mean: some programs give several the same priority. */
export function namedRules(
  { priority, dxfId, ruleType }: PageRule,
  old: readonly OldRule[],
): readonly OldRule[] {
  const named = old.filter(
    rule => rule.priority === priority && asText(ownAttribute(rule.xml, "dxfId")) === asText(dxfId),
  );
  // A page takes a rule on texts for a formula where it cannot tell which text is sought.
  const alike = named.filter(rule => ownAttribute(rule.xml, "type") === ruleType);
  return alike.length > 0 ? alike : named;
}

/** An old rule as it reads now: all that it says stays, but its formulas and bounds follow their cells. */
export function followedRule({ xml }: OldRule, { formulas, bounds }: PageRule): string {
  const [newFormulas, newBounds] = [formulas, bounds].map(list =>
    Array.isArray(list) ? list : [],
  );
  const followed = editChildren(xml, "formula", (formula, i) => {
    const now = newFormulas?.[i];
    return typeof now !== "string" || now === textOf(formula)
      ? formula
      : replaceContent(formula, escapeXmlText(storedFormula(now)));
  });
  return editElements(followed, "cfvo", (bound, i) => {
    const now = newBounds?.[i];
    return typeof now !== "string" || now === ownAttribute(bound, "val")
      ? bound
      : withAttributes(bound, { val: now });
  });
}
