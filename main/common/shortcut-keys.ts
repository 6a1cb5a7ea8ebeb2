const keyNames: Readonly<Record<string, string>> = {
  "⌫": "Backspace",
  "⌦": "Delete",
  "⏎": "Enter",
  "↩": "Enter",
  "␣": "Space",
};

const anyGlyph = /[⌘⌃⌥⇧⌫⌦⏎↩␣]/;
/** "⌘/Ctrl" is written for both systems: only its second half is wanted. */
const macHalf = /⌘\/(?=\p{L}{2})/gu;
const shortcut = /([⌘⌃⌥⇧]+)(F\d{1,2}|[A-Za-z0-9±=`'\\,./;[\]\-←↑→↓⌫⌦⏎↩␣+])?/g;
const keyGlyph = /[⌫⌦⏎↩␣]/g;

/** Writes the shortcuts of a text as they stand on keyboards without Apple's glyphs: "⇧⌘Z" is "Ctrl+Shift+Z". */
export function nameShortcutKeys(text: string): string {
  if (!anyGlyph.test(text)) return text;
  return text
    .replace(macHalf, "")
    .replace(shortcut, (_, modifiers: string, key?: string) => {
      const names = [
        /[⌘⌃]/.test(modifiers) && "Ctrl",
        modifiers.includes("⌥") && "Alt",
        modifiers.includes("⇧") && "Shift",
      ].filter(Boolean);
      // In "⌘+click" the plus joins; it is no key.
      if (key === "+") return `${names.join("+")}+`;
      return [...names, ...(key ? [keyNames[key] ?? key] : [])].join("+");
    })
    .replace(keyGlyph, glyph => keyNames[glyph] ?? glyph);
}
