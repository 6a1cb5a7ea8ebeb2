import { p, r, say, smallDocx, tbl, tc, tr, val, w } from "../../../docx/testing.ts";
import type { ToldFiles } from "./sorts.ts";

const raised = (text: string, height: string) => say(text, val("vertAlign", height));
const symbol = (font: string, char: string) => r(w("sym", `font="${font}" char="${char}"`));
const cell = (text: string) => tc(p(say(text)));
const half = ["num", "den"].map(
  (part, i) => `<m:${part}><m:r><m:t>${i + 1}</m:t></m:r></m:${part}>`,
);

export const docx: ToldFiles = {
  "raised and lowered signs": () =>
    smallDocx(
      p(say("10"), raised("5", "superscript"), say(" H"), raised("2", "subscript"), say("O")),
    ),
  "signs of symbol fonts": () =>
    smallDocx(p(say("A "), symbol("Symbol", "F0DE"), say(" B "), symbol("Wingdings", "F0FC"))),
  "an equation": () => smallDocx(p(`<m:oMath><m:f>${half.join("")}</m:f></m:oMath>`)),
  "a table with empty cells": () => smallDocx(tbl(tr(cell("An"), cell(""), cell("9")))),
};
