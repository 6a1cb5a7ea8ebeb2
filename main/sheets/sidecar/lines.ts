import type { Readable } from "node:stream";

/**
 * Tells each line of a stream of UTF-8, however long. Only a line feed ends one: `node:readline` also breaks at
 * U+2028, which JSON leaves as it is inside a text.
 */
export function onLines(stream: Readable, tell: (line: string) => void): void {
  let begun = "";
  stream.setEncoding("utf8").on("data", (text: string) => {
    const lines = text.split("\n");
    lines[0] = begun + lines[0];
    begun = lines.pop() as string;
    for (const line of lines) tell(line);
  });
}
