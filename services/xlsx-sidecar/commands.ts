/*
 * Runs one request: finds the command by its name, has its schema parse the arguments and hands
 * the outcome to the handler. An unknown name throws before any handler starts.
 */
import { lookup } from "../../main/common/values.ts";
import {
  type ArgsOf,
  type Command,
  commands,
  type ResultOf,
} from "../../main/sheets/sidecar/protocol.ts";
import { archiveManifest, readEntries, saveArchive, scanEntries } from "./archive.ts";
import { convertWorkbook } from "./convert/index.ts";
import { close, open, readFormulaCells, readMedia, readRange, recalcCells } from "./sessions.ts";

/**
 * Mapped over `Command`, so a command added to the protocol does not compile until it has a
 * handler here.
 */
const handlers: { [C in Command]: (args: ArgsOf<C>) => Promise<ResultOf<C>> } = {
  open,
  read_range: readRange,
  read_formula_cells: readFormulaCells,
  close,
  read_media: readMedia,
  convert_workbook: convertWorkbook,
  archive_manifest: archiveManifest,
  read_entries: readEntries,
  scan_entries: scanEntries,
  save_archive: saveArchive,
  recalc_cells: recalcCells,
};

/** The result of a command whose name and arguments are not checked yet. */
export async function runCommand(name: string, args: unknown): Promise<unknown> {
  const command = lookup<(typeof commands)[Command]>(commands, name);
  if (!command) throw new Error(`Unknown command: ${name}`);
  // The cast of the name holds only because the lookup above has found it.
  return handlers[name as Command](command.args.parse(args) as never);
}
