/** The functions of finance, engineering and probability, which a library computes. It is given values alone. */
import { readFileSync } from "node:fs";
import { initSync, Model } from "@ironcalc/wasm";
import { cellRef } from "../../../../main/workbook/references/a1.ts";
import { type Definition, define } from "../definition.ts";
import { Uncomputable } from "../uncomputable.ts";
import { Failure, Grid, gridFrom, type Scalar, scalarOf } from "../values.ts";

let model: Model | undefined;

/** The model remembers every input, to be able to undo it. */
const mostCalls = 5000;
let calls = 0;

function ready(): Model {
  if (model && ++calls % mostCalls) return model;
  model?.free();
  const path = new URL("wasm_bg.wasm", import.meta.resolve("@ironcalc/wasm"));
  initSync({ module: readFileSync(path) });
  model = new Model("library", "en", "UTC", "en");
  model.pauseEvaluation();
  model.newSheet();
  model.newSheet();
  return model;
}

const known = new Map<string, boolean>();

/** The library gives back in capitals only the functions that it has. */
function knows(name: string): boolean {
  if (!/^[A-Z][A-Z0-9.]*$/.test(name)) return false;
  return known.getOrInsertComputed(name, () => {
    ready().setUserInput(0, 1, 1, `=${name.toLowerCase()}(1)`);
    return !/[a-z]/.test(ready().getCellContent(0, 1, 1));
  });
}

/** All others take single values. */
const takesRanges: ReadonlySet<string> = new Set(
  `CHISQ.TEST CHITEST CHOOSECOLS CHOOSEROWS CORREL COVAR COVARIANCE.P COVARIANCE.S DROP DSTDEV DSTDEVP DPRODUCT DVAR
   DVARP EXPAND F.TEST FORECAST FORECAST.LINEAR FTEST FVSCHEDULE GCD GEOMEAN GROWTH HARMEAN HSTACK INTERCEPT IRR KURT
   LCM LINEST LOGEST MDETERM MINVERSE MIRR MODE.MULT MULTINOMIAL NETWORKDAYS.INTL NPV PEARSON
   PERCENTRANK.EXC PROB RSQ SERIESSUM SKEW SKEW.P SLOPE STDEVA STDEVPA STEYX SUMX2MY2 SUMX2PY2 SUMXMY2 T.TEST TAKE
   TOCOL TOROW TREND TRIMMEAN TTEST VARA VARPA VSTACK WORKDAY.INTL WRAPCOLS WRAPROWS XIRR XNPV Z.TEST ZTEST`.split(
    /\s+/,
  ),
);

export function libraryFunction(name: string): Definition | undefined {
  if (!knows(name)) return undefined;
  return takesRanges.has(name)
    ? define("*a", values => compute(name, values))
    : define("*v", values => compute(name, values));
}

/** Asks the library for what a function gives. */
export function compute(name: string, values: readonly (Scalar | Grid)[]): Scalar | Grid {
  try {
    return callIn(ready(), name, values);
  } catch (error) {
    if (error instanceof Failure) throw error;
    // A failure spoils the model for good.
    model = undefined;
    throw new Uncomputable("unknown");
  }
}

function inputOf(value: Scalar): string {
  if (value instanceof Failure) throw value;
  return typeof value === "string" ? `'${value}` : String(value ?? "");
}

const literalOf = (value: Scalar) =>
  typeof value === "string"
    ? `"${value.replaceAll('"', '""')}"`
    : inputOf(value ?? 0).toUpperCase();

/** The call stands on the first sheet, and the arrays that it is given stand below each other on the second. */
function callIn(model: Model, name: string, values: readonly (Scalar | Grid)[]): Scalar | Grid {
  let [rows, columns] = [0, 1];
  const args = values.map(value => {
    if (!(value instanceof Grid)) return literalOf(value);
    const [top, { extent, width, reach }] = [rows, value];
    for (let row = 0; row < extent; row++)
      for (let column = 0; column < reach; column++)
        model.setUserInput(1, top + row + 1, column + 1, inputOf(value.at(row, column)));
    rows += extent;
    columns = Math.max(columns, width);
    const [first, last] = [cellRef(top, 0), cellRef(rows - 1, width - 1)];
    // Where it wants one value, the library takes no range.
    return first === last ? `Sheet2!${first}` : `Sheet2!${first}:${last}`;
  });
  model.setUserInput(0, 1, 1, `=${name}(${args})`);
  model.evaluate();
  const structure = model.getCellArrayStructure(0, 1, 1);
  const isArray = typeof structure === "object" && "DynamicAnchor" in structure;
  const [width, height] = isArray ? structure.DynamicAnchor : [1, 1];
  // The library tells no number in full but as part of a text.
  for (let row = 0; row < height; row++)
    for (let column = 0; column < width; column++) {
      const text = `=CONCAT(IFERROR(N(Sheet1!${cellRef(row, column)}),0)," ")`;
      model.setUserInput(2, row + 1, column + 1, text);
    }
  model.evaluate();
  const result = gridFrom(height, width, (row, column) => resultAt(model, row + 1, column + 1));
  model.rangeClearContents(0, 1, 1, 1, 1);
  model.rangeClearContents(1, 1, 1, Math.max(1, rows), columns);
  model.rangeClearContents(2, 1, 1, height, width);
  return height * width === 1 ? result.at(0, 0) : result;
}

const [numberType, truthType] = [1, 4];

function resultAt(model: Model, row: number, column: number): Scalar {
  const type = model.getCellType(0, row, column);
  if (type === numberType) return Number(model.getFormattedCellValue(2, row, column));
  const text = model.getFormattedCellValue(0, row, column);
  if (type === truthType) return text === "TRUE";
  const value = scalarOf(text);
  if (value instanceof Failure || !text.startsWith("#")) return value;
  throw new Uncomputable("unknown");
}
