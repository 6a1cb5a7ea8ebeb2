/*
 * Sends random content through encryption and back, then checks the reason given for a wrong
 * password, a changed byte and a cut file.
 */
import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { decryptOfficeFile, encryptOfficeFile, isEncryptedOfficeFile } from "./index.ts";

test("a package opens with its password alone, and not when a byte of it was changed", async () => {
  // 9001 is no multiple of 16, so the padding of the last block must be cut off again.
  const content = randomBytes(9001);
  const file = Buffer.from(await encryptOfficeFile(content, "mật khẩu"));
  expect([file, content].map(isEncryptedOfficeFile)).toEqual([true, false]);
  expect(content.equals(await decryptOfficeFile(file, "mật khẩu"))).toBe(true);

  // A Buffer keeps the low eight bits, so the complement flips the whole middle byte.
  const changed = file.map((byte, at) => (at === file.length >> 1 ? ~byte : byte));
  const reasonOf = (bytes: Uint8Array, password: string) =>
    decryptOfficeFile(bytes, password).catch(error => error.reason);
  expect(await reasonOf(file, "mat khau")).toBe("wrong-password");
  expect(await reasonOf(changed, "mật khẩu")).toBe("damaged");
  expect(await reasonOf(file.subarray(0, 600), "mật khẩu")).toBe("damaged");
});
