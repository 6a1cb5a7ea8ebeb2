/*
 * Holds each sample text against all the patterns and expects exactly the listed ids, in the order
 * of the pattern list. A second test limits the time that long texts may take.
 */
import { expect, test } from "vitest";
import { LOG_INJECTION_PATTERNS } from "./log-patterns.ts";

const dollar = "$";
/**
 * One character more than the 80 that the bounded patterns allow. Between double braces it
 * prevents a match; before the dot in a dollar expression it does not, as only what follows the
 * dot is counted.
 */
const long = "x".repeat(81);
test.each([
  ["a\nb", ["log-crlf-injection"]],
  ["a%0Ab", ["log-url-encoded-crlf"]],
  ["a\u2028b", ["log-unicode-newline"]],
  [`${dollar}{JNDI :x}`, ["log-log4shell-jndi"]],
  [`${dollar}{::-j}`, ["log-log4shell-obfuscated"]],
  [`${dollar}{env:PATH}`, ["log-log4j-lookup"]],
  [`${dollar}{PATH}`, []],
  [`${dollar}{user.name}`, ["log-ssti-dollar-brace"]],
  [`${dollar}{T Runtime x}`, ["log-ssti-dollar-brace"]],
  [`${dollar}{subclass}`, []],
  [`${dollar}{a.${long}}`, []],
  [`${dollar}{${long}.a}`, ["log-ssti-dollar-brace"]],
  ["{{7}}", ["log-ssti-double-brace"]],
  [`{{${long}}}`, []],
  ["#{7}", ["log-ssti-hash-brace"]],
  ["<%= 7 %>", ["log-ssti-percent-tag"]],
  ["a\0b", ["log-null-byte"]],
  ["a%00b", ["log-null-byte"]],
  ["\x1b[31m", ["log-ansi-escape"]],
])("%j is found by %j", (text, ids) => {
  const found = LOG_INJECTION_PATTERNS.filter(({ pattern }) => pattern.test(text));
  expect(found.map(({ id }) => id)).toEqual(ids);
});

test("a long hostile text is judged at once", () => {
  const texts = [
    `${dollar}{.`.repeat(100_000),
    `${dollar}{${".a".repeat(100_000)}`,
    "{{".repeat(50_000),
  ];
  const start = performance.now();
  // The second round adds 81 characters and a closing brace. The dollar pattern then has a brace
  // to search back from, with the last dot just out of reach.
  for (const text of [...texts, ...texts.map(text => `${text}${long}}`)]) {
    for (const { pattern } of LOG_INJECTION_PATTERNS) pattern.test(text);
  }
  expect(performance.now() - start).toBeLessThan(1000);
});
