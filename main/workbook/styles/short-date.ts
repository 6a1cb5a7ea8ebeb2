const fallback = "m/d/yyyy";
let shortDatePattern = fallback;

/** Says how this computer writes a short date. It holds for all later saves of this thread. */
export function setShortDatePattern(pattern: string): void {
  shortDatePattern = pattern;
}

/** The built-in format, which follows the reader's own region, for the short date with or without its time. */
export function shortDateFormatId(code: string): number | undefined {
  return code === shortDatePattern ? 14 : code === `${shortDatePattern} h:mm` ? 22 : undefined;
}

/** The number format of a short date in a locale's region, whatever the locale's language. */
export function detectShortDatePattern(locale: string): string {
  try {
    const region = new Intl.Locale(locale).region ?? "US";
    const { language } = new Intl.Locale(`und-${region}`).maximize();
    const format = new Intl.DateTimeFormat(`${language}-${region}`, {
      calendar: "gregory",
      numberingSystem: "latn",
      year: "numeric",
      month: "numeric",
      day: "numeric",
    });
    const pattern = format
      .formatToParts(new Date(2016, 2, 9))
      .map(patternOf)
      .join("");
    return /^(?=.*y)(?=.*m)(?=.*d)/.test(pattern) ? pattern : fallback;
  } catch {
    return fallback;
  }
}

function patternOf({ type, value }: Intl.DateTimeFormatPart): string {
  if (type === "year") return value.length === 2 ? "yy" : "yyyy";
  if (type === "month") return value.startsWith("0") ? "mm" : "m";
  if (type === "day") return value.startsWith("0") ? "dd" : "d";
  return value.replace(/[^./\- ,]/g, "");
}
