/** Work that goes well, and work that goes wrong in every way. */
export const measure = (bytes: Uint8Array) => new Map([["length", bytes.length]]);
export const processId = () => process.pid;
export const die = () => process.exit(3);

export function refuse(): never {
  throw Object.assign(new RangeError("too far"), { code: "EFAR" });
}

export function spin(): never {
  for (;;);
}

export function hoardKeys(): never {
  const keys = new Map<string, number>();
  for (;;) keys.set(`key ${keys.size}`, 0);
}

export function hoardBytes(): never {
  const kept: Uint8Array[] = [];
  for (;;) kept.push(new Uint8Array(2 ** 24).fill(1));
}
