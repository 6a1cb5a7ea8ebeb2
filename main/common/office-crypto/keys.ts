import { createCipheriv, createDecipheriv, hash } from "node:crypto";

/** Four bytes, the lowest first. */
export function word(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  return bytes;
}

export function digest(algorithm: string, ...pieces: Uint8Array[]): Buffer {
  return hash(algorithm, Buffer.concat(pieces), "buffer");
}

/** The password, hashed so often that guessing it is slow. */
export function spunPassword(
  algorithm: string,
  salt: Uint8Array,
  password: string,
  spins: number,
): Buffer {
  let spun = digest(algorithm, salt, Buffer.from(password, "utf16le"));
  for (let spin = 0; spin < spins; spin++) spun = digest(algorithm, word(spin), spun);
  return spun;
}

/** AES over whole blocks, which zeros fill up: chained from a start value, or without one each block by itself. */
export function aes(
  way: "encrypt" | "decrypt",
  key: Uint8Array,
  start: Uint8Array | null,
  data: Uint8Array,
): Buffer {
  const create = way === "encrypt" ? createCipheriv : createDecipheriv;
  const cipher = create(`aes-${key.length * 8}-${start ? "cbc" : "ecb"}`, key, start);
  cipher.setAutoPadding(false);
  return Buffer.concat([cipher.update(data), cipher.update(Buffer.alloc(-data.length & 15))]);
}
