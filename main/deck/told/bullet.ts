import { readableSigns, SIGN } from "../../common/told/symbols.ts";
import type { Paragraph } from "../model/index.ts";

/** The sign before a paragraph as it is seen; nothing before one that is numbered, or has none. */
export function bulletOf({ bullet }: Paragraph): string | undefined {
  if (bullet?.type !== "char") return undefined;
  const sign = readableSigns(bullet.char ?? "•", bullet.font);
  return sign === SIGN ? "•" : sign;
}
