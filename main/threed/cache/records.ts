/*
 * Defines what the cache accepts as the stored record of a file, and the error with which it
 * refuses. A record read from disk counts only if it passes the strict schema, and an entry is
 * that record plus a path worked out from the root and hash, never stored.
 */
import { z } from "zod";
import { digest } from "../catalog/records.ts";

/**
 * Takes a bare type without parameters, as neither a semicolon nor a space matches. The halves may
 * have 64 and 128 characters, which with the slash makes 193, so the limit of 192 still matters.
 */
export const contentType = z
  .string()
  .max(192)
  .regex(/^[a-z0-9][\w!#$&^.+-]{0,63}\/[a-z0-9][\w!#$&^.+-]{0,127}$/i);

/**
 * An unknown or missing field makes the whole record invalid, and `get` then removes the files
 * unless they are pinned. `lastAccess` needs milliseconds, as `toISOString` writes them.
 */
export const assetMetadata = z.strictObject({
  hash: digest,
  byteSize: z.int().min(0),
  contentType,
  lastAccess: z.iso.datetime({ precision: 3 }),
});

export type VerifiedAssetMetadata = z.infer<typeof assetMetadata>;
export type VerifiedAssetEntry = VerifiedAssetMetadata & { readonly path: string };

const messages = {
  INVALID_HASH: "Invalid verified asset identifier.",
  INVALID_CONTENT_TYPE: "Invalid verified asset content type.",
  HASH_MISMATCH: "Verified asset hash mismatch.",
  INVALID_PARTIAL: "Invalid partial asset file.",
  CACHE_WRITE_FAILED: "Verified asset cache write failed.",
} as const;

export class VerifiedCacheError extends Error {
  override readonly name = "VerifiedCacheError";
  readonly code: keyof typeof messages;
  constructor(code: keyof typeof messages) {
    super(messages[code]);
    this.code = code;
  }
}
