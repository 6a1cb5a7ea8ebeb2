import { container, documentOf, record, slide, smallPpt, text, words } from "../ppt/testing.ts";
import type { ToldFiles } from "./sorts.ts";

const shorts = (...values: number[]) => Buffer.from(new Uint16Array(values).buffer);
const shape = (kind: number, ...more: Buffer[]) =>
  container(0xf004, record(0xf00a, kind << 4, words(0, 0)), ...more);
const file = (...shapes: Buffer[]) =>
  smallPpt([documentOf(2), slide(container(0xf003, ...shapes))]);

/** One format for all paragraphs, then for so many letters each their distance from the line. */
function styled(value: string, ...heights: (readonly [letters: number, height: number])[]): Buffer {
  const letters = heights.map(([count, height]) =>
    Buffer.concat([words(count, 0x80000), shorts(height)]),
  );
  const paragraphs = [words(value.length + 1), shorts(0), words(0)];
  return container(0xf00d, text(value), record(0x0fa1, 0, ...paragraphs, ...letters));
}

const cell = (value: string, x: number) =>
  shape(1, record(0xf00f, 0, words(x, 0, x + 10, 10)), container(0xf00d, text(value)));
const letteredWith = words(0x3000000);

export const ppt: ToldFiles = {
  "raised and lowered signs": () =>
    file(shape(202, styled("105 H2O", [2, 0], [1, 30], [2, 0], [1, -25], [2, 0]))),
  "numbers of lists": () => {
    const numbers = record(0x0fac, 0, letteredWith, shorts(1, 1, 1), words(0, 0));
    const extension = record(0x138b, 0, numbers);
    return file(shape(202, container(0xf011, extension), container(0xf00d, text("một\rhai"))));
  },
  "a table with empty cells": () => {
    const isTable = record(0xf122, 1 << 4, shorts(0x039f), words(1));
    const cells = [cell("An", 0), cell("", 10), cell("9", 20)];
    return file(container(0xf003, shape(0, record(0xf009, 0), isTable), ...cells));
  },
  "a picture": () => file(shape(75)),
};
