/** Recognising the text of a page's picture, with the program that macOS and Windows have for it. */
import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { OcrLine, PdfRect } from "../../../bridge/records/pdf.ts";
import { platform } from "../../../platform/current.ts";
import { recordOf, recordsOf, stringOf, tryParseJson } from "../../common/loose-values.ts";

const programs: Record<string, string> = { darwin: "vision-ocr", win32: "win-ocr.exe" };
const mostBytes = 64 * 1024 * 1024;

/** Null where there is no such program; no lines when it fails. */
export async function ocrPagePng(
  png: unknown,
  system: string = process.platform,
): Promise<OcrLine[] | null> {
  if (typeof png !== "string" || !png || png.length > mostBytes) return [];
  const name = programs[system];
  const program = name && join(platform.app.folder("resources"), "ocr", name);
  if (!program || !existsSync(program)) return null;
  const output = await outputOf(program, Buffer.from(png, "base64"));
  const placed = ({ t, b }: Record<string, unknown>) => ({ text: stringOf(t), box: b as PdfRect });
  return recordsOf(recordOf(tryParseJson(output.replace(/^\ufeff/, ""))).lines).map(line => ({
    ...placed(line),
    confidence: Number(line.c),
    ...(Array.isArray(line.chars) && { chars: recordsOf(line.chars).map(placed) }),
  }));
}

function outputOf(program: string, input: Buffer): Promise<string> {
  return new Promise(resolve => {
    const limits = { timeout: 30_000, maxBuffer: mostBytes, killSignal: "SIGKILL" } as const;
    const child = execFile(program, { ...limits, windowsHide: true }, (error, output) =>
      resolve(error ? "" : output),
    );
    // A program that ends early closes its input.
    child.stdin?.on("error", () => {}).end(input);
  });
}
