import { execFile } from "node:child_process";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { readZip, writeZip } from "../main/common/archive/zip.ts";
import type { CellEdit, WorkbookEdits } from "../main/workbook/records/index.ts";
import { columnLetters } from "../main/workbook/references/index.ts";
import {
  type Book,
  book,
  planOf,
  range,
  save,
  sheet1,
  write,
} from "../main/workbook/testing/books.ts";
import { report, shortest } from "./common/measure.ts";

/** How long the edits of a workbook take to save, beside one pass over its text and beside other programs. */

const run = promisify(execFile);
const python = (script: string, ...args: string[]) =>
  run("/usr/bin/python3", ["-c", script, ...args]);
const folder = await mkdtemp(join(tmpdir(), "bench-workbook-"));
const [input, output] = [join(folder, "in.xlsx"), join(folder, "out.xlsx")];

/** A sheet of numbers, in which the last column is a formula and the first a text. */
function marks(rows: number, columns: number): Book {
  const last = columnLetters(columns - 1);
  const rowXml = (r: number) => {
    const numbers = Array.from(
      { length: columns - 2 },
      (_, i) => `<c r="${columnLetters(i + 1)}${r}"><v>${(r * 7919 + i * 31) % 1000}.25</v></c>`,
    );
    return `<row r="${r}"><c r="A${r}" t="inlineStr"><is><t>Lớp ${r % 40}</t></is></c>${numbers.join("")}<c r="${last}${r}"><f>SUM(B${r}:C${r})</f><v>1</v></c></row>`;
  };
  const sheetData = Array.from({ length: rows }, (_, i) => rowXml(i + 1)).join("");
  return book({
    S: `<dimension ref="A1:${last}${rows}"/><sheetData>${sheetData}</sheetData>`,
    P: "",
  });
}

const pack = (parts: Book) =>
  writeZip(Object.entries(parts).map(([path, text]) => [path, Buffer.from(text)] as const));

/** From the file to the file. */
async function saveFile(edits: WorkbookEdits): Promise<void> {
  const files = await readZip(await readFile(input));
  const parts = Object.fromEntries(
    [...files].map(([path, bytes]) => [path, new TextDecoder().decode(bytes)]),
  );
  await writeFile(output, await pack(await save(parts, edits)));
}

/** The least that changes a text and looks at all of it: joining its pieces anew, and finding its tags. */
async function onePass(before = ""): Promise<void> {
  const middle = before.length >> 1;
  const text = `${before.slice(0, middle)} ${before.slice(middle)}`;
  for (let at = text.indexOf("<"); at !== -1; ) at = text.indexOf("<", at + 1);
}

/** A plan whose texts are really built; until a joined text is read, it is only a list of its pieces. */
async function plan(source: Book, edits: WorkbookEdits): Promise<void> {
  const { replaced, added } = await planOf(source, edits);
  for (const text of [...replaced.values(), ...added.values()]) text.indexOf("<");
}

async function compare(
  what: string,
  limit: number,
  ours: () => Promise<unknown>,
  other: () => Promise<unknown>,
  turns = 1,
): Promise<void> {
  const times = await shortest(ours, other, turns);
  report(
    `${what} (${Math.round(times.ours)} ms and ${Math.round(times.plain)} ms)`,
    times.ours / times.plain,
    limit,
    "×",
  );
}

async function installed(name: string, attempt: Promise<unknown>): Promise<boolean> {
  const found = await attempt.then(
    () => true,
    () => false,
  );
  if (!found) console.log(`skip ${name} is not installed`);
  return found;
}

async function oneCell(): Promise<void> {
  const large = marks(160_000, 20);
  const edits = { edits: [write("C160000", 1)] };
  await compare(
    "the last row's cell in a sheet of 100 MB, against joining and passing over it",
    1.5,
    () => plan(large, edits),
    () => onePass(large[sheet1]),
    5,
  );
  if (!(await installed("openpyxl", python("import openpyxl")))) return;
  await writeFile(input, await pack(large));
  const peer =
    "import sys, openpyxl; b = openpyxl.load_workbook(sys.argv[1]); b['S']['C160000'] = 1; b.save(sys.argv[2])";
  await compare(
    "the same from file to file, against openpyxl",
    0.1,
    () => saveFile(edits),
    () => python(peer, input, output),
  );
}

async function oneRow(): Promise<void> {
  const edits: WorkbookEdits = {
    structuralOps: [{ sheetId: "S", kind: "insert-rows", index: 0, count: 1 }],
  };
  const [small, large] = [marks(25_000, 10), marks(100_000, 10)];
  await compare(
    "a row above 100,000, against one above 25,000",
    6,
    () => plan(large, edits),
    () => plan(small, edits),
    3,
  );
  if (!(await installed("LibreOffice", run("soffice", ["--version"])))) return;
  await writeFile(input, await pack(large));
  // Loading and saving is less than it has to do to insert a row. Its first turn makes its profile.
  const options = [
    "--headless",
    `-env:UserInstallation=${pathToFileURL(join(folder, "profile"))}`,
    "--convert-to",
    "xlsx",
  ];
  const peer = () => run("soffice", [...options, "--outdir", join(folder, "converted"), input]);
  await compare(
    "the same from file to file, against LibreOffice loading and saving",
    1,
    () => saveFile(edits),
    peer,
    2,
  );
}

async function manyCells(): Promise<void> {
  const cell = (i: number): CellEdit => ({
    sheetId: "S",
    row: Math.floor(i / 10),
    column: i % 10,
    writeValue: true,
    value: i % 2 ? i : `Lớp ${i}`,
  });
  const edits = Array.from({ length: 1_000_000 }, (_, i) => cell(i));
  const empty = book({ S: "" });
  const plain = edits.slice(0, 100_000);
  const bold = plain.map(edit => ({ ...edit, style: { bold: true } }));
  await compare(
    "100,000 cells with a format, against those without",
    2,
    () => plan(empty, { edits: bold }),
    () => plan(empty, { edits: plain }),
    3,
  );
  if (!(await installed("XlsxWriter", python("import xlsxwriter")))) return;
  await writeFile(input, await pack(empty));
  const peer = `import sys, xlsxwriter
b = xlsxwriter.Workbook(sys.argv[1], {'constant_memory': True}); s = b.add_worksheet()
for i in range(1000000): s.write(i // 10, i % 10, i if i % 2 else f'Lớp {i}')
b.close()`;
  await compare(
    "1,000,000 new cells from file to file, against XlsxWriter",
    1,
    () => saveFile({ edits }),
    () => python(peer, output),
  );
}

async function pivot(): Promise<void> {
  const over = (rows: number) => {
    const source = marks(rows, 20);
    const layout = {
      sheetId: "P",
      sourceSheetId: "S",
      name: "P",
      sourceArea: range(`A1:T${rows}`),
      location: range("A1:B42"),
      fieldNames: Array.from({ length: 20 }, (_, i) => `F${i}`),
      rowFieldIndices: [0],
      rowItems: Array.from({ length: 40 }, (_, i) => `Lớp ${i}`),
      values: [{ fieldIndex: 1, agg: "sum" as const }],
    };
    return () => plan(source, { pivotAdditions: [layout] });
  };
  await compare(
    "a pivot over 100,000 rows, against one over 25,000",
    6,
    over(100_000),
    over(25_000),
    3,
  );
}

try {
  for (const benchmark of [oneCell, oneRow, manyCells, pivot]) await benchmark();
  console.log(`load ${loadavg()[0]?.toFixed(1)}`);
} finally {
  await rm(folder, { recursive: true });
}
