/*
 * Stretches the password into an AES key, tries that key on the stored verifier, and decrypts the
 * content only when the verifier matches.
 */
import { OfficeDecryptError } from "./errors.ts";
import { aes, digest, spunPassword, word } from "./keys.ts";

const spins = 50_000;
const aesAlgorithms = [0x660e, 0x660f, 0x6610];

/** Decrypts what Office 2007 wrote, and what some other programs still write. */
export function decryptStandard(info: Buffer, content: Buffer, password: string): Buffer {
  const header = info.subarray(12);
  if (!aesAlgorithms.includes(header.readUInt32LE(8))) throw new OfficeDecryptError("unsupported");
  const verifier = header.subarray(info.readUInt32LE(8));
  const spun = digest(
    "sha1",
    spunPassword("sha1", verifier.subarray(4, 20), password, spins),
    word(0),
  );
  // SHA-1 gives 20 bytes, so places 20 to 63 of the block keep the bare pad.
  const half = (pad: number) =>
    digest(
      "sha1",
      Buffer.alloc(64, pad).map((byte, at) => byte ^ (spun[at] ?? 0)),
    );
  // Two digests make 40 bytes, of which a key of 256 bits takes the first 32.
  const key = Buffer.concat([half(0x36), half(0x5c)]).subarray(0, header.readUInt32LE(16) / 8);

  const decrypt = (data: Buffer) => aes("decrypt", key, null, data);
  const expected = digest("sha1", decrypt(verifier.subarray(20, 36)));
  // The hash has 20 bytes but fills two blocks of 16, so the last 12 are not compared.
  if (!expected.equals(decrypt(verifier.subarray(40, 72)).subarray(0, expected.length))) {
    throw new OfficeDecryptError("wrong-password");
  }
  return decrypt(content);
}
