/*
 * Lists the plugins that set how Markdown is parsed: `remark-gfm`, and one that hands the
 * tokenizer a rule for stars between digits.
 */
import type { Construct } from "micromark-util-types";
import remarkGfm from "remark-gfm";
import type { PluggableList, Processor } from "unified";

const star = "*".charCodeAt(0);
const isDigit = (code: number | null) => code !== null && code >= 48 && code <= 57;

const timesSign: Construct = {
  name: "timesSign",
  tokenize(effects, ok, nok) {
    return code => {
      if (!isDigit(this.previous)) return nok(code);
      effects.enter("data");
      effects.consume(code);
      effects.exit("data");
      // Looks at the character behind the star without consuming it: "2*3" passes and the star
      // stays text, while "2*a" fails and leaves the star to the usual rules for emphasis.
      return next => (isDigit(next) ? ok : nok)(next);
    };
  },
};

function starsBetweenDigits(this: Processor): void {
  const data = this.data();
  data.micromarkExtensions ??= [];
  data.micromarkExtensions.push({ text: { [star]: timesSign } });
}

/** Markdown as every page reads it: with tables, task lists and footnotes, and with "20~25" and "2*3*4" as text. */
export const markdownDialect: PluggableList = [
  [remarkGfm, { singleTilde: false }],
  starsBetweenDigits,
];
