/** JSON whose values may hold bytes. */
import { base64Of, bytesOf } from "./base64.ts";

export const jsonWithBytes = (value: unknown): string =>
  JSON.stringify(value, (_, one) => (one instanceof Uint8Array ? { $bytes: base64Of(one) } : one));

/** Fails for a text that is no such JSON. */
export const parsedWithBytes = (text: string) =>
  JSON.parse(text, (_, one) => (typeof one?.$bytes === "string" ? bytesOf(one.$bytes) : one));
