/*
 * Makes a P-256 key and a certificate for localhost that this key signs, by putting the DER bytes
 * together by hand, since node:crypto can read certificates but has no call to create them. Small
 * helpers nest values from the inside out, so a length is known before its header is written. The
 * signed part is built first, then wrapped with the algorithm and the signature, and finally
 * parsed once to be turned into PEM.
 */
import { generateKeyPairSync, sign, X509Certificate } from "node:crypto";

/** A value in DER: its tag, its length, its content. */
function der(tag: number, ...pieces: (Uint8Array | string)[]): Buffer {
  const content = Buffer.concat(pieces.map(piece => Buffer.from(piece)));
  const { length } = content;
  // Lengths below 128 fit in one byte, while longer ones start with a byte that tells how many
  // length bytes follow. A content of 300 bytes gives 0x82, 1, 44, as 1 * 256 + 44 = 300. Two
  // length bytes reach up to 65535.
  const size =
    length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];
  return Buffer.concat([Buffer.from([tag, ...size]), content]);
}

const sequence = (...pieces: Uint8Array[]) => der(0x30, ...pieces);
const identifier = (hex: string) => der(6, Buffer.from(hex, "hex"));
/**
 * Holds for 0 to 127: a single byte from 128 up would be read as a negative number.
 */
const integer = (value: number) => der(2, Buffer.from([value]));
const identifiers = {
  ecdsaWithSha256: "2a8648ce3d040302",
  commonName: "550403",
  otherNames: "551d11",
};

/** A new key, and a certificate for "localhost" that it has signed itself, both as PEM. Neither is ever stored. */
export function selfSignedCertificate(): { key: string; certificate: string } {
  const { publicKey, privateKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const algorithm = sequence(identifier(identifiers.ecdsaWithSha256));
  const name = sequence(
    der(0x31, sequence(identifier(identifiers.commonName), der(0x0c, "localhost"))),
  );
  const otherNames = sequence(
    identifier(identifiers.otherNames),
    der(4, sequence(der(0x82, "localhost"))),
  );
  const signed = sequence(
    der(0xa0, integer(2)),
    integer(1),
    algorithm,
    name,
    sequence(der(0x17, "200101000000Z"), der(0x18, "99991231235959Z")),
    name,
    publicKey.export({ type: "spki", format: "der" }),
    der(0xa3, sequence(otherNames)),
  );
  // The signature covers the exact bytes of the signed part, so that buffer is reused here and not
  // built again. The leading 0 says that no bits of the last byte are unused.
  const whole = sequence(
    signed,
    algorithm,
    der(3, Buffer.from([0]), sign("sha256", signed, privateKey)),
  );
  const key = String(privateKey.export({ type: "pkcs8", format: "pem" }));
  return { key, certificate: new X509Certificate(whole).toString() };
}
