/** What Pirro is told of a cell, and of what a sheet has beside its cells: of an open workbook as of an attached one. */
import { fontOfText } from "../../common/fonts/vietnamese-fonts.ts";
import { mark, PICTURE } from "../../common/told/marks.ts";
import { toldPieces } from "../../common/told/pieces.ts";
import { readableSigns } from "../../common/told/symbols.ts";
import type {
  CellData,
  CellStyle,
  CommentMeta,
  RichTextRun,
  VisualMeta,
} from "../records/index.ts";
import { shownValue } from "./shown.ts";

const NOT_COMPUTED = mark("not computed");

/** A cell as the page shows it; a formula that has never had a result says so. */
export function toldCell(
  { value, formula, rich }: Pick<CellData, "value" | "formula" | "rich">,
  style: Partial<CellStyle> = {},
  date1904?: boolean,
): string {
  if (value === null) return formula ? NOT_COMPUTED : "";
  const { numberFormat, fontFamily, strikethrough } = style;
  const runs: readonly (Pick<RichTextRun, "text"> & Partial<RichTextRun>)[] = rich ?? [
    { text: shownValue(value, numberFormat, date1904), strikethrough },
  ];
  return toldPieces(
    runs.map(run => ({
      text: readableSigns(run.text, fontOfText(run.text, run.family ?? fontFamily)),
      height: run.vertAlign,
      struck: run.strikethrough,
    })),
  );
}

export const toldNote = ({ text }: Pick<CommentMeta, "text">) => mark("note", oneLine(text));

/** A chart by its title, a shape by its words. */
export function toldVisual({ kind, chart, text }: VisualMeta): string {
  if (kind === "image") return PICTURE;
  return kind === "chart" ? mark(kind, oneLine(chart?.title)) : mark("drawing", oneLine(text));
}

/** A text that has a line, or a cell of one, to itself. */
export const oneLine = (text = "") => text.trim().replace(/\s*\n\s*/g, " ");
