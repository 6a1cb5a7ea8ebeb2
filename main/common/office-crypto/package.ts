/** The compound file around an encrypted package. Runs in a worker. */
import CFB from "cfb";
import { openCompoundFile } from "../compound-file.ts";
import { decryptAgile, encryptAgile } from "./agile.ts";
import { OfficeDecryptError } from "./errors.ts";
import { decryptStandard } from "./standard.ts";

/** Version 4.4, and a flag that must be set. */
const agileHead = Buffer.from("0400040040000000", "hex");
const standardMinorVersion = 2;

export function decrypt(bytes: Uint8Array, password: string): Uint8Array {
  try {
    const streamOf = openCompoundFile(Buffer.from(bytes));
    const stream = streamOf("EncryptedPackage");
    const content = decryptStream(streamOf("EncryptionInfo"), stream, password);
    // The stream's first eight bytes give the plain length, lowest byte first. Decryption yields
    // whole blocks, and the cut below drops what runs past that length.
    const length = Number(stream.readBigUInt64LE(0));
    // Slicing past the end would return too few bytes without an error, so a stream that lost its
    // tail is caught here.
    if (length > content.length) throw new OfficeDecryptError("damaged");
    return content.subarray(0, length);
  } catch (error) {
    // Reading beyond a short buffer throws a RangeError, which becomes damage here; a reason found
    // deeper down is kept.
    throw error instanceof OfficeDecryptError ? error : new OfficeDecryptError("damaged");
  }
}

function decryptStream(info: Buffer, stream: Buffer, password: string): Buffer {
  if (info.readUInt32LE(0) === agileHead.readUInt32LE(0)) {
    return decryptAgile(
      info.toString("utf8", agileHead.length).replace(/\0+$/, ""),
      stream,
      password,
    );
  }
  // Bytes 2 and 3 hold the minor version. The major one before it is not looked at, so 3.2 and 4.2
  // both pass.
  if (info.readUInt16LE(2) !== standardMinorVersion) throw new OfficeDecryptError("unsupported");
  return decryptStandard(info, stream.subarray(8), password);
}

export function encrypt(bytes: Uint8Array, password: string): Uint8Array {
  const { description, stream } = encryptAgile(bytes, password);
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, "EncryptionInfo", Buffer.concat([agileHead, Buffer.from(description)]));
  CFB.utils.cfb_add(file, "EncryptedPackage", stream);
  return CFB.write(file, { type: "buffer" });
}
