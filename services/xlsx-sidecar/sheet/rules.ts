/** The conditional formats and validations of a sheet. */
import {
  childrenNamed,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../main/common/xml/tree.ts";
import type {
  ConditionalRuleMeta,
  DataValidationMeta,
} from "../../../main/workbook/records/index.ts";
import { colorOf, type Palette } from "../book/colors.ts";
import { descendants, type Found, notOff, on, rangesOf, wholeIn } from "../package/xml.ts";

/** The rules of the sheet's own list; a data bar has more to say in a twin among the extensions. */
export function readConditionalRules(frame: Found, palette: Palette): ConditionalRuleMeta[] {
  const extended = descendants(firstChild(frame, "extLst"), "cfRule");
  // The twin carries the id as an attribute, while the rule in the sheet's own list names it in
  // the text of an id element below it. The map joins the two, so the order of the lists does not
  // matter.
  const twins = new Map(extended.map(rule => [rule.attributes.id, firstChild(rule, "dataBar")]));
  return childrenNamed(frame, "conditionalFormatting").flatMap(block =>
    childrenNamed(block, "cfRule").map(rule => ({
      ranges: rangesOf(block.attributes.sqref),
      ...conditionOf(rule),
      ...scaleOf(rule, palette),
      ...barOf(twins.get(textContent(descendants(rule, "id")[0])), palette),
    })),
  );
}

function conditionOf(rule: XmlElement) {
  const { type = "", operator, text, timePeriod, dxfId, priority, rank, stdDev } = rule.attributes;
  // A rule looks above the average unless the attribute is turned off: aboveAverage="0" with
  // equalAverage="1" ends as "lessThanOrEqual".
  const side = notOff(rule, "aboveAverage") ? "greaterThan" : "lessThan";
  const average = on(rule, "equalAverage") ? `${side}OrEqual` : side;
  // For rules other than averages, a time period takes the place of the operator. The priority is
  // given a lower bound that admits negative numbers, and counts as 0 if none can be read.
  return {
    ruleType: type,
    // Nobody here tests how far a value lies from the average, nor writes such a rule.
    operator: type === "aboveAverage" ? (stdDev ? "stdDev" : average) : (timePeriod ?? operator),
    formulas: childrenNamed(rule, "formula").map(textContent),
    text,
    dxfIndex: wholeIn(dxfId),
    stopIfTrue: on(rule, "stopIfTrue") || undefined,
    priority: wholeIn(priority, Number.MIN_SAFE_INTEGER) ?? 0,
    rank: wholeIn(rank),
    percent: on(rule, "percent"),
    bottom: on(rule, "bottom"),
  };
}

function scaleOf(rule: XmlElement, palette: Palette) {
  // A rule is expected to hold one of the three at most, and the first is used. For other rules
  // scale is undefined, and so is the name of the icon set.
  const [scale] = childrenNamed(rule, "colorScale", "dataBar", "iconSet");
  // A point records gte only when it is turned off. A colour that cannot be resolved becomes black
  // instead of being left out, so the colours after it keep their places in the list.
  return {
    cfvos: childrenNamed(scale, "cfvo").map(point => ({
      kind: point.attributes.type ?? "",
      value: point.attributes.val,
      gte: notOff(point, "gte") ? undefined : false,
    })),
    colors: childrenNamed(scale, "color").map(color => colorOf(color, palette) ?? "#000000"),
    iconSetName:
      scale?.name === "iconSet" ? (scale.attributes.iconSet ?? "3TrafficLights1") : undefined,
    iconReverse: on(scale, "reverse"),
    showValue: notOff(scale, "showValue"),
  };
}

function barOf(twin: Found, palette: Palette) {
  // Without a twin this is undefined, and spreading it into the rule adds no fields.
  return (
    twin && {
      negativeColor: colorOf(firstChild(twin, "negativeFillColor"), palette),
      negativeSameAsPositive: on(twin, "negativeBarColorSameAsPositive"),
      gradient: notOff(twin, "gradient"),
    }
  );
}

/** Those of the sheet's own list, and those among the extensions, where lists from other sheets stand. */
export function readValidations(frame: Found): DataValidationMeta[] {
  return descendants(frame, "dataValidation").map(rule => {
    const { sqref, type, operator, errorStyle, errorTitle, error, promptTitle, prompt } =
      rule.attributes;
    // The ranges stand in an attribute or, failing that, in a child element named sqref. A rule
    // without a type is "none", and the formulas are taken from formula1 and formula2.
    return {
      ranges: rangesOf(sqref ?? textContent(firstChild(rule, "sqref"))),
      ruleType: type ?? "none",
      operator,
      formulas: childrenNamed(rule, "formula1", "formula2").map(textContent),
      allowBlank: on(rule, "allowBlank"),
      suppressDropdown: on(rule, "showDropDown"),
      showInputMessage: on(rule, "showInputMessage"),
      showErrorMessage: on(rule, "showErrorMessage"),
      errorStyle,
      errorTitle,
      error,
      promptTitle,
      prompt,
    };
  });
}
