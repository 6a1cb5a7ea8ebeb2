/*
 * Builds the cfRule bodies of colour scales, data bars and icon sets from the page's unchecked
 * configuration. All three turn their bounds into cfvo elements through one function, and the two
 * with colours share one colour writer. What the plain xlsx rules cannot express, such as a fourth
 * colour stop or mixed icons, throws instead of being simplified.
 */
import { isRecord, recordOf, recordsOf } from "../../common/loose-values.ts";
import { xmlElement } from "../../common/xml/patch.ts";
import { ConditionalFormatError } from "../errors.ts";
import { onlyIfOn } from "../package/elements.ts";
import { colorElement } from "../styles/colors.ts";
import { normalizeCfColor, type RuleBody } from "./highlights.ts";
import { asText, type PageRule } from "./page-rule.ts";

// The rules that show where a value lies among the others: colour scales, data bars and icons.

const iconSets = [
  "3Arrows",
  "3ArrowsGray",
  "3Flags",
  "3TrafficLights1",
  "3TrafficLights2",
  "3Signs",
  "3Symbols",
  "3Symbols2",
  "4Arrows",
  "4ArrowsGray",
  "4RedToBlack",
  "4Rating",
  "4TrafficLights",
  "5Arrows",
  "5ArrowsGray",
  "5Quarters",
  "5Rating",
];

/**
 * Only an explicit false is written, because the format shows values by default.
 */
const showValue = (rule: PageRule) => (rule.isShowValue === false ? 0 : null);

function thresholdXml(threshold: unknown, strictlyAbove = false): string {
  const { type: kind, value } = recordOf(threshold);
  const type = asText(kind);
  // A bound includes its own value by default; gte="0" makes it strict.
  const gte = strictlyAbove ? 0 : null;
  if (type === "min" || type === "max") return xmlElement("cfvo", { type, gte });
  if (type === "formula") return xmlElement("cfvo", { type, val: asText(value ?? 0), gte });
  // A value that is missing or not a number counts as 0.
  if (["num", "percent", "percentile"].includes(type))
    return xmlElement("cfvo", { type, val: String(Number(value) || 0), gte });
  throw new ConditionalFormatError(`Unsupported threshold type "${type}".`);
}

function colorXml(color: unknown, what: string): string {
  const digits = normalizeCfColor(color);
  if (!digits)
    throw new ConditionalFormatError(`The ${what} color "${asText(color)}" cannot be saved.`);
  return colorElement(digits);
}

export function colorScaleRule({ config }: PageRule): RuleBody {
  // A file pairs bounds and colours by position alone, so the stops are sorted before both lists
  // are made. A stop without an index counts as 0.
  const stops = recordsOf(config).sort((a, b) => Number(a.index ?? 0) - Number(b.index ?? 0));
  if (stops.length < 2) throw new ConditionalFormatError("A color scale needs at least two stops.");
  if (stops.length > 3)
    throw new ConditionalFormatError(
      "A color scale with more than three stops cannot be saved to xlsx.",
    );
  const thresholds = stops.map(stop => thresholdXml(stop.value));
  const colors = stops.map(stop => colorXml(stop.color ?? "#FFFFFF", "color scale"));
  return {
    type: "colorScale",
    content: xmlElement("colorScale", {}, [...thresholds, ...colors].join("")),
  };
}

export function dataBarRule(rule: PageRule): RuleBody {
  if (!isRecord(rule.config))
    throw new ConditionalFormatError("A data bar rule has no configuration.");
  const { min, max, positiveColor } = rule.config;
  // The element needs this order: lower bound, upper bound, colour.
  const content =
    thresholdXml(min) + thresholdXml(max) + colorXml(positiveColor ?? "#638EC6", "data bar");
  return {
    type: "dataBar",
    content: xmlElement("dataBar", { showValue: showValue(rule) }, content),
  };
}

export function iconSetRule(rule: PageRule): RuleBody {
  // The page lists the top icon first, the file the lowest.
  const entries = recordsOf(rule.config).reverse();
  if (entries.length < 2)
    throw new ConditionalFormatError("An icon set needs at least two thresholds.");
  const iconSet = asText(entries[0]?.iconType);
  if (entries.some(entry => asText(entry.iconType) !== iconSet))
    throw new ConditionalFormatError(
      "Mixed icon sets are extended-format-only and cannot be saved.",
    );
  if (!iconSets.includes(iconSet))
    throw new ConditionalFormatError(`The "${iconSet}" icon set cannot be saved to xlsx.`);
  // Ids are counted from the lowest entry and compared as text, so 0 and "0" are alike. With at
  // least two entries, rising and falling cannot both hold.
  const rising = entries.every((entry, i) => asText(entry.iconId) === String(i));
  const falling = entries.every(
    (entry, i) => asText(entry.iconId) === String(entries.length - 1 - i),
  );
  if (!rising && !falling)
    throw new ConditionalFormatError(
      "Custom icon orderings are extended-format-only and cannot be saved.",
    );
  // In the ratings a higher id stands at the lower end by nature of the file's order reversed, so
  // they count the other way: ids 2, 1, 0 from the lowest up are normal for 3Arrows, while 3, 2,
  // 1, 0 reverse 4Rating.
  const reverse = onlyIfOn(iconSet.endsWith("Rating") ? falling : rising);
  // The lowest icon takes all that the others leave, so its own bound is replaced by 0 percent.
  const thresholds = entries.map((entry, i) =>
    i === 0
      ? thresholdXml({ type: "percent" })
      : thresholdXml(entry.value, entry.operator === "greaterThan"),
  );
  return {
    type: "iconSet",
    content: xmlElement(
      "iconSet",
      { iconSet, showValue: showValue(rule), reverse },
      thresholds.join(""),
    ),
  };
}
