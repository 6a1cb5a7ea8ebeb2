/** The check sum of zip archives, with nothing of Node. */

/** With its lowest power in the highest bit, as the sums have it. */
const polynomial = 0xedb88320;
const timesX = (sum: number) => (sum & 1 ? polynomial ^ (sum >>> 1) : sum >>> 1);

const table = Int32Array.from({ length: 256 }, (_, byte) => {
  let sum = byte;
  for (let bit = 0; bit < 8; bit++) sum = timesX(sum);
  return sum;
});

export function crc32(bytes: Uint8Array): number {
  let sum = -1;
  for (let i = 0; i < bytes.length; i++)
    sum = (table[(sum ^ (bytes[i] as number)) & 0xff] as number) ^ (sum >>> 8);
  return ~sum >>> 0;
}

/** The sum of two stretches of bytes, one behind the other, without reading them again. */
export function joinedCrc32(first: number, second: number, secondSize: number): number {
  // Each byte that follows multiplies the first sum by x⁸.
  let [sum, power] = [first, 1 << 23];
  for (let rest = secondSize; rest > 0; rest >>>= 1) {
    if (rest & 1) sum = product(sum, power);
    power = product(power, power);
  }
  return (sum ^ second) >>> 0;
}

function product(one: number, other: number): number {
  let result = 0;
  for (let bit = 31, term = other; bit >= 0; bit--, term = timesX(term))
    if ((one >>> bit) & 1) result ^= term;
  return result;
}
