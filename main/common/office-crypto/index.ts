/** Office files that are protected by a password: a package, encrypted, inside a compound file. */
import { inWorker } from "../worker.ts";

export type { DecryptReason } from "./errors.ts";

/** Deriving a key takes a quarter of a second on purpose, and a file may ask for more. */
const run = inWorker<typeof import("./package.ts")>(new URL("./package.ts", import.meta.url), {
  memoryMb: 3072,
  timeMs: 120_000,
});

const compoundSignature = Buffer.from("d0cf11e0a1b11ae1", "hex");

/** The container of the binary Office formats, and of encrypted packages. */
export function isCompoundFile(bytes: Uint8Array): boolean {
  return compoundSignature.equals(bytes.subarray(0, compoundSignature.length));
}

export function isEncryptedOfficeFile(bytes: Uint8Array): boolean {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return isCompoundFile(bytes) && file.includes("EncryptedPackage", 0, "utf16le");
}

/** The package inside. Fails with an error named "OfficeDecryptError", whose `reason` says why. */
export function decryptOfficeFile(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  return run("decrypt", bytes, password);
}

/** With AES-256, as Office has done since 2013. */
export function encryptOfficeFile(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  return run("encrypt", bytes, password);
}
