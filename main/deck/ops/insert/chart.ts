/*
 * Checks the values of chart ops, then hands them to the writers that make or change a chart part.
 * Both ops work in two steps: the call itself finds its target and parses the request, and the
 * function it returns does the writing. So a malformed request fails before that function exists.
 * A writer can still turn the values down, and that becomes a refusal too.
 */
import { z } from "zod";
import {
  CHART_KINDS,
  insertNewChart,
  LEGEND_POSITIONS,
  rewriteChartPart,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { refuse } from "../engine/contract.ts";
import { resolveOpElement, resolveOpSlide } from "../engine/targets.ts";
import {
  checked,
  color,
  label,
  optional,
  readOpBox,
  textOrNothing,
  within,
} from "../engine/values.ts";
import { createdOr } from "./insert.ts";

const text = optional(z.string());
const yesOrNo = optional(z.boolean());
const categories = z.array(label).max(32_000);
/** What is no number leaves a gap; a number in a text is a mistake that its author should hear of. */
const value = z.custom<number | null | undefined>(given => typeof (given ?? 0) === "number");
/**
 * Lengths are not compared here: a fourth value over three categories passes, but is gone when the
 * chart is read back. An empty list passes too and is left for the writer to refuse.
 */
const series = z.array(z.object({ name: label.default(""), values: z.array(value) })).max(255);

/**
 * `pointColors` is keyed by series, then by point, both from 0: `{0: {2: "#00FF00"}}` colours the
 * third point of the first series.
 */
const chartEdit = z.object({
  kind: optional(z.enum(CHART_KINDS)),
  barDir: text,
  categories: optional(categories),
  series: optional(series),
  title: text,
  colorScheme: optional(z.array(color)),
  legendPos: optional(z.enum(LEGEND_POSITIONS)),
  dataLabels: yesOrNo,
  gridlines: yesOrNo,
  catAxisTitle: text,
  valAxisTitle: text,
  gapWidthPct: optional(within(0, 500)),
  switchRowCol: yesOrNo,
  pointColors: optional(z.record(z.string(), z.record(z.string(), color.nullable()))),
});

/** Ops that make and change charts. */
export const chartOps: OpGroup = {
  addChart(op, context) {
    const { index } = resolveOpSlide(context, op);
    const spec = {
      offset: readOpBox(op, "offset"),
      kind: checked(op, op.kind, z.string(), `"kind".`),
      ...checked(op, op, z.object({ categories, series }), `"categories" and "series" arrays.`),
      barDir: textOrNothing(op.barDir),
      title: textOrNothing(op.title),
    };
    return () =>
      createdOr(
        op,
        insertNewChart(context.opened, index, spec),
        "the chart could not be inserted.",
      );
  },

  setChart(op, context) {
    const { slide, el } = resolveOpElement(context, op, { types: ["chart"] });
    const edit = checked(op, op.patch, chartEdit, `"patch": a chart edit object.`);
    return () =>
      rewriteChartPart(context.opened, slide, el, edit)
        ? { after: op.patch }
        : refuse(op, `chart "${el.id}" rejected the edit.`);
  },
};
