export interface LogInjectionPattern {
  readonly id: string;
  readonly description: string;
  readonly pattern: RegExp;
}

/** What tells text that could forge log lines, or act on whoever writes or reads the log. */
export const LOG_INJECTION_PATTERNS: readonly LogInjectionPattern[] = [
  {
    id: "log-crlf-injection",
    description: "A line break starts a line of the log that nobody wrote.",
    pattern: /[\r\n]/,
  },
  {
    id: "log-url-encoded-crlf",
    description: "A percent-encoded line break, which some log parsers decode.",
    pattern: /%0[da]/i,
  },
  {
    id: "log-unicode-newline",
    description: "A Unicode separator that viewers show as a line break.",
    pattern: /[\u2028\u2029]/,
  },
  {
    id: "log-log4shell-jndi",
    description: "A JNDI lookup, which Log4j may carry out.",
    pattern: /\$\{jndi\s*:/i,
  },
  {
    id: "log-log4shell-obfuscated",
    description: "The prefix that disguises a Log4j lookup.",
    pattern: /\$\{::-/,
  },
  {
    id: "log-log4j-lookup",
    description: "A Log4j lookup that puts the server's settings into the log.",
    pattern: /\$\{(?:env|sys|ctx|main|map|sd|web|docker|k8s|spring)\s*:/i,
  },
  {
    id: "log-ssti-double-brace",
    description: "An expression in double braces, which template engines evaluate.",
    pattern: /\{\{.{0,80}\}\}/s,
  },
  {
    id: "log-ssti-hash-brace",
    description: "An expression after a hash sign, which template engines evaluate.",
    pattern: /#\{.{0,80}\}/s,
  },
  {
    id: "log-ssti-dollar-brace",
    description: "Code after a dollar sign, which template engines evaluate.",
    // Read backwards from the closing brace: forwards, a text full of "${" would take the square of its length.
    pattern: /(?<=\$\{[^}]*(?:[.(*+]|\b(?:class|runtime|process|exec)\b)[^}]{0,80})\}/i,
  },
  {
    id: "log-ssti-percent-tag",
    description: "A template tag that prints the value of an expression.",
    pattern: /<%=.{0,80}%>/s,
  },
  {
    id: "log-null-byte",
    description: "A NUL, which cuts entries short in loggers written in C.",
    pattern: /\0|%00/,
  },
  {
    id: "log-ansi-escape",
    description: "A terminal command that acts when the log is shown in a terminal.",
    // biome-ignore lint/suspicious/noControlCharactersInRegex: it is what this looks for
    pattern: /\x1b\[/,
  },
];
