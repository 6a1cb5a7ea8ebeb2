/** An old binary workbook as XLSX: values, formulas, number formats, merges and widths. Fonts, fills and borders are lost. */
import { readFile, writeFile } from "node:fs/promises";
import { type CellObject, read, set_cptable, type WorkBook, write } from "@e965/xlsx";
import * as codePages from "@e965/xlsx/dist/cpexcel.full.mjs";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { compoundFileSignature } from "../package/package.ts";
import { formulaMender } from "./formulas.ts";

// The worker shares the sidecar's standard output, which carries answers and nothing else.
console.log = console.error;
set_cptable(codePages);

export async function convertXls(path: string, targetPath: string): Promise<void> {
  const bytes = await readFile(path);
  // Many programs give a new workbook the old extension.
  const isPackage = bytes.toString("latin1", 0, 4) === "PK\x03\x04";
  await writeFile(targetPath, isPackage ? bytes : converted(bytes));
}

function converted(bytes: Buffer): Buffer {
  // The library would take anything else for a text with commas.
  const isBareStream = bytes[0] === 0x09 && [0, 2, 4, 8].includes(bytes[1] ?? -1);
  if (!isBareStream && !bytes.subarray(0, 8).equals(compoundFileSignature))
    throw new Error("The file is not an XLS workbook.");
  try {
    const workbook = read(bytes, { cellNF: true, cellStyles: true, cellText: false });
    mend(workbook);
    return write(workbook, { type: "buffer", bookType: "xlsx", bookSST: true, compression: true });
  } catch (cause) {
    if (/password|encrypt/i.test(errorMessage(cause)))
      throw new Error("The workbook is protected with a password.");
    throw new Error("The XLS workbook is damaged, or of a kind that cannot be read.");
  }
}

/** Takes out what the library reads, but would write in a form that no program opens. */
function mend(workbook: WorkBook): void {
  const mendFormula = formulaMender(workbook.SheetNames);
  for (const sheet of Object.values(workbook.Sheets)) {
    for (const column of sheet["!cols"] ?? []) delete column?.level;
    for (const [address, cell] of Object.entries<CellObject>(sheet)) {
      if (address.startsWith("!") || !cell.f) continue;
      cell.f = mendFormula(cell.f);
      if (!cell.f) delete cell.F;
    }
  }
  if (workbook.Workbook?.Names)
    workbook.Workbook.Names = workbook.Workbook.Names.flatMap(name => {
      const Ref = name.Ref && mendFormula(name.Ref);
      return Ref ? { ...name, Ref } : [];
    });
}
