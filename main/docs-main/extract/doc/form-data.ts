const HEADER = 0x44;
const UNDECIDED = 25;

/** Whether the tick box is ticked whose data begin there; its default counts until somebody has clicked it. */
export function isTicked(data: Buffer, place: number): boolean {
  const at = place + HEADER + 4;
  const result = (data.readUInt16LE(at) >> 2) & 0x1f;
  if (result !== UNDECIDED) return result === 1;
  const name = at + 6;
  return data.readUInt16LE(name + 2 + 2 * data.readUInt16LE(name) + 2) === 1;
}
