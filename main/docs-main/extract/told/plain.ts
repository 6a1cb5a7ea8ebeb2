import type { ToldFiles } from "./sorts.ts";

/** CSV and TXT, as Excel and Notepad write them by default or when asked for "Unicode". */
export const plain: ToldFiles = {
  "letters in an older encoding": () => Buffer.from("4e677579eade6e", "hex"),
  "letters of two bytes each": () => Buffer.from("\ufeffĐiểm", "utf16le"),
};
