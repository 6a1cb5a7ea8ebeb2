/** The number formats that LibreOffice has from the start. Their codes are written as in their languages. */
import { isDateFormat, isPercentFormat } from "numfmt";
import { isGeneral } from "../workbook/input.ts";

/** As office programs number them. */
export const languages = { english: 1033, british: 2057, vietnamese: 1066 };

const vietnameseTimes = [
  ...["DD/MM/YYYY", "DD/MM/YY", "D/M/YY", "D MMMM YYYY", "YYYY-MM-DD", "MM/YY", "DD-MM"],
  ...["HH:MM", "HH:MM:SS", "HH:MM AM/PM", "HH:MM:SS AM/PM", "[HH]:MM:SS", "DD/MM/YYYY HH:MM:SS"],
];

/**
 * The nearest of the formats that each workbook of LibreOffice has, with the number of its language. Any other is lost
 * when HTML is pasted there, and a day then shows as a number. `isShort`: the number has one decimal at most, and shows
 * that without a format.
 */
export function knownFormat(code: string, isShort: boolean): string {
  if (isGeneral({ numberFormat: code })) return "";
  const [positive = ""] = code.split(";");
  const signs = positive.replace(/"[^"]*"|\[\$[^\]]*\]|\\./g, "").trim();
  if (isDateFormat(code)) return knownTime(signs.toUpperCase());
  const count = /\.([0#?]+)/.exec(signs)?.[1]?.length ?? 0;
  const decimals = count ? ".00" : "";
  if (isPercentFormat(code)) return `0;0${decimals}%`;
  if (/₫|đ|vn[dđ]/iu.test(positive)) return `${languages.vietnamese};#.##0 ₫;-#.##0 ₫`;
  if (/[/e]/i.test(signs) || !/[0#]/.test(signs)) return "";
  if (signs.includes(",")) return `0;#,##0${decimals}`;
  return count > 2 || (count === 1 && isShort) ? "" : `0;0${decimals}`;
}

function knownTime(signs: string): string {
  if (vietnameseTimes.includes(signs)) return `${languages.vietnamese};${signs}`;
  const has = (sign: string) => signs.replace("AM/PM", "").includes(sign);
  const hasDay = has("D") || has("Y");
  if (hasDay && has("H") && !has("S")) return `${languages.british};DD/MM/YYYY HH:MM`;
  return `${languages.vietnamese};${hasDay ? dayLike(has) : timeLike(has, signs.includes("AM/PM"))}`;
}

type Has = (sign: string) => boolean;

function dayLike(has: Has): string {
  if (has("H")) return "DD/MM/YYYY HH:MM:SS";
  if (!has("D")) return "MM/YY";
  return has("Y") ? "DD/MM/YYYY" : "DD-MM";
}

function timeLike(has: Has, isHalfDay: boolean): string {
  if (has("[")) return "[HH]:MM:SS";
  return (has("S") ? "HH:MM:SS" : "HH:MM") + (isHalfDay ? " AM/PM" : "");
}
