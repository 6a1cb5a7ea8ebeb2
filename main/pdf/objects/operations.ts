/** What draws a page or a field, read operation by operation. */

export interface Operation {
  readonly name: string;
  /** As they are written; the parts of a list each by itself. */
  readonly operands: readonly string[];
  /** Where it begins, with its operands, and ends. */
  readonly start: number;
  readonly end: number;
}

const token =
  /[\0\t\n\f\r ]+|%[^\r\n]*|\/[^\0\t\n\f\r ()<>[\]{}/%]*|<<|>>|<[^>]*>?|[^\0\t\n\f\r ()<>[\]{}/%]+|[^(]/y;
const operand = /^(?:[-+.\d/(<>[\]]|(?:true|false|null)$)/;
const imageEnd = /[\0\t\n\f\r ]EI(?![^\0\t\n\f\r ])/g;

/** The content is Latin-1 text, one character a byte. */
export function operationsOf(content: string): Operation[] {
  const operations: Operation[] = [];
  let operands: string[] = [];
  let start = -1;
  for (let at = 0; at < content.length; ) {
    const begin = at;
    at = content[at] === "(" ? endOfString(content, at) : endOf(token, content, at);
    const word = content.slice(begin, at);
    if (/^[\0\t\n\f\r %]/.test(word)) continue;
    if (start < 0) start = begin;
    if (operand.test(word)) {
      operands.push(word);
      continue;
    }
    // The bytes of a picture follow, which say nothing here.
    if (word === "ID") at = endOf(imageEnd, content, at);
    operations.push({ name: word, operands, start, end: at });
    [operands, start] = [[], -1];
  }
  return operations;
}

function endOf(pattern: RegExp, content: string, from: number): number {
  pattern.lastIndex = from;
  return pattern.test(content) ? pattern.lastIndex : content.length;
}

function endOfString(content: string, from: number): number {
  let depth = 0;
  for (let at = from; at < content.length; at++) {
    const character = content[at];
    if (character === "\\") at++;
    else if (character === "(") depth++;
    else if (character === ")" && --depth === 0) return at + 1;
  }
  return content.length;
}
