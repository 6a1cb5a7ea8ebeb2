import { signOf } from "../../common/fonts/symbol-font.ts";
import type { LineRun } from "../render/scene/index.ts";

/** The text as its family can show it: a font that stands in for one of signs lacks its private codes. */
export function showable({ text, fontFamily, signFont }: LineRun): string {
  if (/^(wingdings|webdings)/i.test(fontFamily)) return text;
  return text.replace(/[\uF020-\uF0FF]/g, code => signOf(code, signFont) ?? "•");
}
