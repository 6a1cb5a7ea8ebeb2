/** The encryption of Office 2010 and later: a random key encrypts the package, and the password encrypts that key. */
import { createHmac, randomBytes } from "node:crypto";
import { elementsOf, parseXml, type XmlElement } from "../xml/tree.ts";
import { OfficeDecryptError } from "./errors.ts";
import { aes, digest, spunPassword, word } from "./keys.ts";

/**
 * A document has two of these: one for the values under the password, one for the package and its
 * integrity values. `hash` is a name that node:crypto knows, such as "sha512".
 */
interface Scheme {
  readonly hash: string;
  readonly keyBytes: number;
  readonly salt: Buffer;
}
type Way = "encrypt" | "decrypt";

/** Each value is encrypted under a key, or from a start, of its own; these fixed bytes tell them apart. */
const purposes = {
  encryptedVerifierHashInput: "fea7d2763b4b9e79",
  encryptedVerifierHashValue: "d7aa0f6d3061344e",
  encryptedKeyValue: "146e0be7abacd0d6",
  encryptedHmacKey: "5f2da7697cb39e93",
  encryptedHmacValue: "a0677f02b22c8433",
} as const;
/**
 * These names are also the attributes in the description, read by `bytesOf` and put out by
 * `written`; renaming one changes the format.
 */
type Purpose = keyof typeof purposes;

const blockSize = 16;
/**
 * A multiple of the block size, so only the last segment can end within a block.
 */
const segmentSize = 4096;
const spinCount = 100_000;
/**
 * The count is read from the document, and each spin costs time; a larger one is refused.
 */
const mostSpins = 10_000_000;
const namespace = "http://schemas.microsoft.com/office/2006";

/** Cut to a length, or filled up to it as the format wants. */
const fitted = (bytes: Buffer, length: number) =>
  Buffer.concat([bytes, Buffer.alloc(length, 0x36)], length);

/** Encrypts and decrypts the values that the password guards. */
function underPassword(
  way: Way,
  { hash, keyBytes, salt }: Scheme,
  password: string,
  spins: number,
) {
  // The slow step, done once for all the values; each purpose then costs one more digest.
  const spun = spunPassword(hash, salt, password, spins);
  return (purpose: Purpose, data: Buffer) => {
    // For a key of 32 bytes, the 64 of SHA-512 are cut, while the 20 of SHA-1 are filled up with
    // twelve more.
    const key = fitted(digest(hash, spun, Buffer.from(purposes[purpose], "hex")), keyBytes);
    return aes(way, key, fitted(salt, blockSize), data);
  };
}

/** Encrypts and decrypts under the package's own key: a value by its purpose, a segment by its number. */
function underKey(way: Way, { hash, salt }: Scheme, key: Buffer) {
  // The other way round from `underPassword`: the key stays the same, and the start differs with
  // the purpose or the segment number.
  return (which: Purpose | number, data: Uint8Array) => {
    const mark = typeof which === "number" ? word(which) : Buffer.from(purposes[which], "hex");
    return aes(way, key, fitted(digest(hash, salt, mark), blockSize), data);
  };
}

/**
 * Segments are numbered from 0, and the last may be shorter: 10,000 bytes give 4096, 4096 and
 * 1808.
 */
function bySegments(crypt: ReturnType<typeof underKey>, data: Uint8Array): Buffer[] {
  return Array.from({ length: Math.ceil(data.length / segmentSize) }, (_, index) =>
    crypt(index, data.subarray(index * segmentSize, (index + 1) * segmentSize)),
  );
}

/** `stream` is the encrypted package behind the eight bytes of its length. */
export function decryptAgile(description: string, stream: Buffer, password: string): Buffer {
  const root = parseXml(description);
  const lock = find(root, "spinCount");
  // Only the root's own children are looked at, since the element of the password, deeper down,
  // has a `saltValue` as well.
  const keyData = elementsOf(root).find(({ attributes }) => attributes.saltValue);
  const spins = Number(lock?.attributes.spinCount);
  // Written as a negation so that a count that is no number is refused too: NaN fails every
  // comparison.
  if (!lock || !keyData || !(spins <= mostSpins)) throw new OfficeDecryptError("unsupported");
  const [locking, scheme] = [schemeOf(lock), schemeOf(keyData)];

  const unlock = underPassword("decrypt", locking, password, spins);
  const unlocked = (purpose: Purpose) => unlock(purpose, bytesOf(lock, purpose));
  // What was encrypted fills whole blocks, so the verifier is cut back to its own length, which is
  // that of the salt.
  const verifier = unlocked("encryptedVerifierHashInput").subarray(0, locking.salt.length);
  // Only the beginning is compared, as a hash of 20 bytes, for example, takes up two blocks of 16.
  // This settles whether the password is right before the package key is used.
  if (!beginsWith(unlocked("encryptedVerifierHashValue"), digest(locking.hash, verifier))) {
    throw new OfficeDecryptError("wrong-password");
  }
  const decrypt = underKey(
    "decrypt",
    scheme,
    unlocked("encryptedKeyValue").subarray(0, scheme.keyBytes),
  );

  const integrity = find(root, "encryptedHmacKey");
  if (integrity) {
    const value = (purpose: Purpose) => decrypt(purpose, bytesOf(integrity, purpose));
    // The digest of nothing serves only for its length, 64 bytes with SHA-512.
    const key = value("encryptedHmacKey").subarray(0, digest(scheme.hash).length);
    // Taken over the stream as it is stored, still encrypted and with the bytes of its length,
    // just as `encryptAgile` does it.
    const check = createHmac(scheme.hash, key).update(stream).digest();
    if (!beginsWith(value("encryptedHmacValue"), check)) throw new OfficeDecryptError("damaged");
  }
  // Segments are counted from behind the length, so it must be cut off before they are numbered.
  return Buffer.concat(bySegments(decrypt, stream.subarray(8)));
}

/** The stream of the encrypted package, and the text that describes how to open it. */
export function encryptAgile(
  bytes: Uint8Array,
  password: string,
): { description: string; stream: Buffer } {
  // Called twice, so that the password's values and the package each get a salt of their own.
  const fresh = (): Scheme => ({ hash: "sha512", keyBytes: 32, salt: randomBytes(16) });
  const [locking, scheme] = [fresh(), fresh()];
  // The lengths match what `decryptAgile` cuts to: the verifier is as long as the salt, and the
  // HMAC key as a SHA-512 hash.
  const [key, verifier, hmacKey] = [randomBytes(scheme.keyBytes), randomBytes(16), randomBytes(64)];
  const encrypt = underKey("encrypt", scheme, key);
  // The length takes eight bytes, the lower word first. The stream must be complete here, because
  // the HMAC below covers all of it.
  const stream = Buffer.concat([word(bytes.length), word(0), ...bySegments(encrypt, bytes)]);

  const written = (
    crypt: (purpose: Purpose, data: Buffer) => Buffer,
    values: [Purpose, Buffer][],
  ) =>
    values
      .map(([purpose, data]) => `${purpose}="${crypt(purpose, data).toString("base64")}"`)
      .join(" ");
  const integrity = written(encrypt, [
    ["encryptedHmacKey", hmacKey],
    ["encryptedHmacValue", createHmac(scheme.hash, hmacKey).update(stream).digest()],
  ]);
  // The package key itself is stored only in this form, under the password; the integrity values
  // above are under the package key.
  const lock = written(underPassword("encrypt", locking, password, spinCount), [
    ["encryptedVerifierHashInput", verifier],
    ["encryptedVerifierHashValue", digest(locking.hash, verifier)],
    ["encryptedKeyValue", key],
  ]);
  // These fixed values repeat what `fresh` and `blockSize` set, 32 key bytes being 256 bits: a
  // change there must be made here too.
  const described = ({ salt }: Scheme) =>
    `saltSize="16" blockSize="16" keyBits="256" hashSize="64" cipherAlgorithm="AES" cipherChaining="ChainingModeCBC" hashAlgorithm="SHA512" saltValue="${salt.toString("base64")}"`;
  const byPassword = `${namespace}/keyEncryptor/password`;
  const description = [
    '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n',
    `<encryption xmlns="${namespace}/encryption" xmlns:p="${byPassword}">`,
    `<keyData ${described(scheme)}/><dataIntegrity ${integrity}/>`,
    `<keyEncryptors><keyEncryptor uri="${byPassword}">`,
    `<p:encryptedKey spinCount="${spinCount}" ${described(locking)} ${lock}/>`,
    "</keyEncryptor></keyEncryptors></encryption>",
  ].join("");
  return { description, stream };
}

function schemeOf(element: XmlElement): Scheme {
  const { cipherAlgorithm, cipherChaining, hashAlgorithm = "", keyBits } = element.attributes;
  // Both "SHA512" and "SHA-512" become "sha512".
  const hash = hashAlgorithm.replace("-", "").toLowerCase();
  const isKnown =
    `${cipherAlgorithm} ${cipherChaining}` === "AES ChainingModeCBC" &&
    /^sha(1|256|384|512)$/.test(hash);
  if (!isKnown) throw new OfficeDecryptError("unsupported");
  return { hash, keyBytes: Number(keyBits) / 8, salt: bytesOf(element, "saltValue") };
}

/** The first element that has an attribute: prefixes differ from writer to writer. */
function find(element: XmlElement, attribute: string): XmlElement | undefined {
  if (element.attributes[attribute] !== undefined) return element;
  return elementsOf(element)
    .map(child => find(child, attribute))
    .find(Boolean);
}

/**
 * An attribute that is absent gives an empty buffer instead of an error.
 */
function bytesOf({ attributes }: XmlElement, name: string): Buffer {
  return Buffer.from(attributes[name] ?? "", "base64");
}

function beginsWith(bytes: Buffer, start: Buffer): boolean {
  // When `bytes` is shorter than `start`, the lengths differ and the answer is false.
  return start.equals(bytes.subarray(0, start.length));
}
