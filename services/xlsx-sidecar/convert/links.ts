import { openCompoundFile } from "../../../main/common/compound-file.ts";
import { compoundFileSignature } from "../package/package.ts";

/** A record that names a workbook; that for the workbook's own sheets holds 4 bytes. */
const workbookRecord = 0x01ae;
/** It names who has saved the file: its length, a byte, and the name before what fills it up. */
const userRecord = 0x5c;

/** Whether formulas of an XLS workbook read others. Its library then names their sheets as if they were its own. */
export const readsOthers = (bytes: Buffer): boolean =>
  recordsOf(bytes).some(({ type, content }) => type === workbookRecord && content.length > 4);

/** Whether LibreOffice wrote it, which gives its own name. It stores 0 for many formulas that give a text. */
export const hasZerosForTexts = (bytes: Buffer): boolean =>
  recordsOf(bytes).some(
    ({ type, content }) =>
      type === userRecord && /^Calc[ \0]*$/.test(content.toString("latin1", 3)),
  );

/** What has no container is older than both. */
const recordsOf = (bytes: Buffer) =>
  recordsIn(
    bytes.subarray(0, 8).equals(compoundFileSignature)
      ? openCompoundFile(bytes)("Workbook")
      : Buffer.alloc(0),
  );

export function* recordsIn(stream: Buffer): Generator<{ type: number; content: Buffer }> {
  for (let at = 0; at + 4 <= stream.length; ) {
    const end = at + 4 + stream.readUInt16LE(at + 2);
    yield { type: stream.readUInt16LE(at), content: stream.subarray(at + 4, end) };
    at = end;
  }
}
