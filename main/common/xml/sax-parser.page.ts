import { SaxesParser } from "saxes";

/** The parser in a page, where it is part of the bundle. */
export function saxParser(): typeof SaxesParser {
  return SaxesParser;
}
