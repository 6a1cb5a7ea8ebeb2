/** The container of the older Office formats, and of encrypted packages. */

const [HEADER, SMALL_SECTOR, ENTRY, NUMBER] = [512, 64, 128, 4];
const STREAM = 2;

/** The parts of some bytes that are so long each, by their numbers. */
const cut =
  (bytes: Buffer, length: number, first = 0) =>
  (number: number) =>
    bytes.subarray((first + number) * length, (first + number + 1) * length);

/**
 * Gives the streams of a compound file by their names, empty for one that it lacks. Those in its folders are left out.
 * Damage costs what it has hit: a chain of sectors ends where it leads nowhere, and none is longer than the file.
 */
export function openCompoundFile(file: Buffer): (name: string) => Buffer {
  const sector = cut(file, file.readUInt16LE(30) === 12 ? 4096 : 512, 1);
  const next = Buffer.concat(tableSectors(file, sector).map(sector));
  const all = (first: number) => Buffer.concat(chain(first, next).map(sector));

  const entries = all(file.readUInt32LE(48));
  const smallNext = all(file.readUInt32LE(60));
  const entryAt = cut(entries, ENTRY);
  const root = entryAt(0);
  if (root.length < ENTRY) throw new RangeError("The file has no list of its parts.");
  const smallSector = cut(all(root.readUInt32LE(116)), SMALL_SECTOR);
  const smallest = file.readUInt32LE(56);

  const streams = new Map<string, Buffer>();
  const seen = new Set<number>();
  const waiting = [root.readUInt32LE(76)];
  for (let number = waiting.pop(); number !== undefined; number = waiting.pop()) {
    const entry = entryAt(number);
    if (seen.has(number) || entry.length < ENTRY) continue;
    seen.add(number);
    waiting.push(entry.readUInt32LE(68), entry.readUInt32LE(72));
    const [name = ""] = entry.toString("utf16le", 0, 64).split("\0");
    if (entry.readUInt8(66) === STREAM) streams.set(name.toLowerCase(), entry);
  }
  return name => {
    const entry = streams.get(name.toLowerCase());
    if (!entry) return Buffer.alloc(0);
    const [first, size] = [entry.readUInt32LE(116), entry.readUInt32LE(120)];
    const content =
      size < smallest ? Buffer.concat(chain(first, smallNext).map(smallSector)) : all(first);
    return content.subarray(0, size);
  };
}

/** The sectors that hold the table of which sector follows which. The first of them stand in the header. */
function tableSectors(file: Buffer, sector: (number: number) => Buffer): number[] {
  const count = Math.min(file.readUInt32LE(44), file.length / HEADER);
  const numbers: number[] = [];
  let list = file.subarray(76, HEADER);
  let more = file.readUInt32LE(68);
  while (numbers.length < count && list.length >= NUMBER) {
    const isFirst = numbers.length === 0;
    const end = list.length - (isFirst ? 0 : NUMBER);
    for (let at = 0; at + NUMBER <= end && numbers.length < count; at += NUMBER)
      numbers.push(list.readUInt32LE(at));
    if (!isFirst) more = list.readUInt32LE(end);
    list = sector(more);
  }
  return numbers;
}

function chain(first: number, next: Buffer): number[] {
  const sectors: number[] = [];
  const count = Math.floor(next.length / NUMBER);
  for (let at = first; at < count && sectors.length < count; at = next.readUInt32LE(NUMBER * at))
    sectors.push(at);
  return sectors;
}
