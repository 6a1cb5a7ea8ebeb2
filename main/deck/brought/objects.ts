/** Looks into embedded documents: what they are called says nothing of what they are. */
import { inflateRawSync } from "node:zlib";
import { directoryRecords } from "../../common/archive/zip-directory.ts";
import { attempt } from "../../common/attempt.ts";
import { elementsOf, textContent, tryParseXml } from "../../common/xml/tree.ts";
import { withoutNewOrders } from "../../common/xml/word-orders.ts";
import { CALLING, IN_PACKAGE, mayLeadOut, OBJECTS } from "./list.ts";

const COMPOUND_FILE = "d0cf11e0a1b11ae1";
const LONGEST_PART = 50_000_000;
const [RELATIONSHIPS, TEXT, SHEET] = [
  /\.rels$/,
  /^word\/(?!.*ettings).*\.xml$/,
  /^xl\/work.*\.xml$/,
];
const READ = [RELATIONSHIPS, TEXT, SHEET];

/** Whether an object of an older program is one of those that may come, without macros and without a file of any kind. */
export function isHeldObject(data: Buffer): boolean {
  if (data.toString("hex", 0, 8) !== COMPOUND_FILE || data.length < 512) return false;
  const root = (data.readUInt32LE(48) + 1) * 2 ** data.readUInt16LE(30);
  const holds = (stream: string) => data.includes(Buffer.from(stream, "utf16le"));
  return (
    OBJECTS.has(data.toString("hex", root + 80, root + 96)) &&
    !holds("Ole10Native") &&
    !holds("_VBA_PROJECT")
  );
}

/** The same for a document in a package of its own. */
export function isHeldPackage(data: Buffer): boolean {
  return (
    attempt(() => [...directoryRecords(data)].every(record => isHeldEntry(data, record))) === true
  );
}

type Entry = ReturnType<typeof directoryRecords> extends Generator<infer One> ? One : never;

function isHeldEntry(data: Buffer, { name, method, offset, packedSize }: Entry): boolean {
  const path = Buffer.from(name).toString();
  if (!IN_PACKAGE.test(path)) return false;
  const kind = READ.find(one => one.test(path));
  if (!kind) return true;
  const start = offset + 30 + data.readUInt16LE(offset + 26) + data.readUInt16LE(offset + 28);
  const packed = data.subarray(start, start + packedSize);
  const part = method ? inflateRawSync(packed, { maxOutputLength: LONGEST_PART }) : packed;
  const text = part.toString();
  const root = tryParseXml(text);
  // Nobody knows what another program makes of it.
  if (!root) return false;
  if (kind === TEXT) return withoutNewOrders(text, "") === text;
  if (kind === SHEET) return !CALLING.test(textContent(root));
  return elementsOf(root).every(
    ({ attributes: { Type = "", Target = "", TargetMode } }) =>
      TargetMode !== "External" || mayLeadOut(Type, Target),
  );
}
