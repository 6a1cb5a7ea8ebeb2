import { CFB } from "@e965/xlsx";
import { compoundFileSignature } from "../package/package.ts";

/** A record that names a workbook; that for the workbook's own sheets holds 4 bytes. */
const workbookRecord = 0x01ae;

/** Whether formulas of an XLS workbook read others. Its library then names their sheets as if they were its own. */
export function readsOthers(bytes: Buffer): boolean {
  // What has no container is older than such formulas.
  if (!bytes.subarray(0, 8).equals(compoundFileSignature)) return false;
  const content = CFB.find(CFB.read(bytes, { type: "buffer" }), "/Workbook")?.content;
  const stream = Buffer.from(content ?? []);
  for (let at = 0; at + 4 <= stream.length; at += 4 + stream.readUInt16LE(at + 2))
    if (stream.readUInt16LE(at) === workbookRecord && stream.readUInt16LE(at + 2) > 4) return true;
  return false;
}
