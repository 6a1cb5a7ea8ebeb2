import { signOf } from "../../common/fonts/symbol-font.ts";

/** The text as this family can show it: a font that stands in for a pictograph font lacks its private codes. */
export function showable(text: string, family: string): string {
  if (/^(wingdings|webdings)/i.test(family)) return text;
  return text.replace(/[\uF020-\uF0FF]/g, code => signOf(code, "wingdings") ?? "•");
}
