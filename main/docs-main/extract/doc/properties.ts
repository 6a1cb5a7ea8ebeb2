/** Formats as Word writes them: a list of properties, each with its number, whose top bits tell how long its value is. */

const lengths = [1, 1, 2, 4, 2, 2, undefined, 3];
const TABLE_DEFINITION = 0xd608;

/**
 * The values by their properties' whole numbers. Of several for one property the last counts; a switch may say only
 * whether it stands as the style before it has it, or the other way.
 */
export function propertiesOf(...formats: readonly Buffer[]): Map<number, Buffer> {
  const properties = new Map<number, Buffer>();
  for (const format of formats)
    for (let at = 0; at + 2 < format.length; ) {
      const property = format.readUInt16LE(at);
      at += 2;
      const length = lengths[property >> 13] ?? variableLength(property, format, at);
      if (at + length > format.length) break;
      const value = format.subarray(at, at + length);
      const [state = 0] = value;
      const isRelative = switches.has(property) && (state & AS_STYLE) !== 0;
      const [ofStyle = 0] = (isRelative && properties.get(property)) || [];
      properties.set(property, isRelative ? Buffer.of((state ^ ofStyle) & 1) : value);
      at += length;
    }
  return properties;
}

function variableLength(property: number, format: Buffer, at: number): number {
  return property === TABLE_DEFINITION ? format.readUInt16LE(at) + 1 : format.readUInt8(at) + 1;
}

/** Those of letters. */
export const letter = {
  deleted: 0x0800,
  hasData: 0x0806,
  struck: 0x0837,
  hidden: 0x083c,
  special: 0x0855,
  height: 0x2a48,
  struckTwice: 0x2a53,
  rise: 0x4845,
  style: 0x4a30,
  font: 0x4a4f,
  dataPlace: 0x6a03,
  symbol: 0x6a09,
} as const;

const AS_STYLE = 0x80;
const switches: ReadonlySet<number> = new Set([letter.struck, letter.struckTwice, letter.hidden]);

/** Those of paragraphs. */
export const paragraph = {
  inTable: 0x2416,
  endsRow: 0x2417,
  endsInnerRow: 0x244c,
  level: 0x260a,
  outline: 0x2640,
  list: 0x460b,
  depth: 0x6649,
  /** A format that is too long for its page stands elsewhere. */
  elsewhere: 0x6646,
  cells: TABLE_DEFINITION,
} as const;
