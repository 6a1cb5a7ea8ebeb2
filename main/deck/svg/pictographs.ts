/** The usual bullets of pictograph fonts, by their code, as characters that other fonts have too. */
// biome-ignore format: a table
const LOOK_ALIKES: Readonly<Record<number, string>> = {
  74: "☺", 76: "☹", 108: "●", 109: "❍", 110: "■", 111: "□", 112: "□", 113: "❑", 114: "❒", 115: "⬧",
  116: "⧫", 117: "◆", 118: "❖", 119: "⬥", 125: "▸", 161: "○", 167: "▪", 168: "◻", 171: "★", 216: "➢",
  223: "←", 224: "→", 225: "↑", 226: "↓", 232: "➔", 240: "⇨", 251: "✗", 252: "✓", 253: "☒", 254: "☑",
};

/** The text as this family can show it: a font that stands in for a pictograph font lacks its private codes. */
export function showable(text: string, family: string): string {
  if (/^(wingdings|webdings)/i.test(family)) return text;
  return text.replace(/[\uF020-\uF0FF]/g, code => LOOK_ALIKES[code.charCodeAt(0) & 0xff] ?? "•");
}
