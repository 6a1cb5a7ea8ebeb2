/**
 * What the application and the xlsx sidecar say to each other: one JSON object a line, on the program's standard
 * input and output. Answers come in any order and are matched by the request's id.
 */
import { z } from "zod";
import { compiled, flag, natural, number, text, uuid } from "../../workbook/records/fields.ts";
import {
  CellRange,
  FormulaCellsRequest,
  FormulaCellsResult,
  MediaRequest,
  MediaResult,
  RangeReadRequest,
  RangeReadResult,
  Uncomputed,
  WorkbookOpenForm,
} from "../../workbook/records/index.ts";

export const SIDECAR_PROTOCOL_VERSION = 1;
const SIDECAR_TIMEOUT_MS = 30_000;
export const SIDECAR_LONG_TIMEOUT_MS = 180_000;

/** An entry of a package as it is stored. Folders are not listed. */
export const ArchiveEntry = z.object({
  name: text,
  crc32: number,
  compressedSize: number,
  uncompressedSize: number,
});
export type ArchiveEntry = z.infer<typeof ArchiveEntry>;

const ArchiveManifest = z.object({ entries: z.array(ArchiveEntry) });

/** The files that were written; a name that the package lacks is not among them. */
const ExtractedEntries = z.object({
  entries: z.array(z.object({ name: text, path: text })),
});

const EntryScanResult = z.object({ matches: z.array(text) });

const entryContents = z.array(z.object({ name: text, contentPath: text }));

/** Entries that are neither replaced nor removed keep their checksum and both sizes. */
export const SaveArchiveRequest = z.object({
  sourcePath: text,
  targetPath: text,
  replacements: entryContents,
  removals: z.array(text),
  additions: entryContents,
});
export type SaveArchiveRequest = z.infer<typeof SaveArchiveRequest>;

const SaveArchiveResult = z.object({
  beforeEntries: z.array(ArchiveEntry),
  afterEntries: z.array(ArchiveEntry),
});

const namedCell = { sheet: text, row: natural, column: natural };

/** `edits` are all that was typed since the file was opened: a request owes nothing to the one before. */
export const RecalcCellsRequest = z.object({
  path: text,
  edits: z.array(z.object({ ...namedCell, input: text })),
  reads: z.array(z.object({ sheet: text, range: CellRange })),
});
export type RecalcCellsRequest = z.infer<typeof RecalcCellsRequest>;

/** The cells of the reads that hold something or were edited. */
export const RecalcCellsResult = z.strictObject({
  cells: z.array(
    z.strictObject({
      ...namedCell,
      formatted: text,
      number: number.optional(),
      isText: flag.optional(),
      isFormula: flag,
      uncomputed: Uncomputed.optional(),
    }),
  ),
  cached: flag.optional(),
});
export type RecalcCellsResult = z.infer<typeof RecalcCellsResult>;

const command = <Args extends z.ZodType, Result extends z.ZodType>(
  timeoutMs: number,
  args: Args,
  result: Result,
) => ({ timeoutMs, args, result });

const [short, long] = [SIDECAR_TIMEOUT_MS, SIDECAR_LONG_TIMEOUT_MS];
const someEntries = z.object({ path: text, entries: z.array(text) });

/** Each command with its time limit, its arguments and its result. */
export const commands = {
  open: command(
    short,
    z.object({ path: text, locale: text, shortDateFormat: text.optional() }),
    WorkbookOpenForm,
  ),
  read_range: command(short, RangeReadRequest, compiled(RangeReadResult)),
  read_formula_cells: command(short, FormulaCellsRequest, compiled(FormulaCellsResult)),
  close: command(short, z.object({ sessionId: uuid }), z.unknown()),
  read_media: command(short, MediaRequest, MediaResult),
  convert_workbook: command(long, z.object({ path: text, targetPath: text }), z.unknown()),
  archive_manifest: command(long, z.object({ path: text }), ArchiveManifest),
  read_entries: command(long, someEntries.extend({ outputDir: text }), ExtractedEntries),
  scan_entries: command(long, someEntries.extend({ needle: text }), EntryScanResult),
  save_archive: command(long, SaveArchiveRequest, SaveArchiveResult),
  recalc_cells: command(long, RecalcCellsRequest, RecalcCellsResult),
};

export type Command = keyof typeof commands;
export type ArgsOf<C extends Command> = z.infer<(typeof commands)[C]["args"]>;
export type ResultOf<C extends Command> = z.infer<(typeof commands)[C]["result"]>;
