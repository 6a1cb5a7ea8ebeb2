const definition = /^ {0,3}\[[^\][]+\]: *<?(?:https?:\/\/|mailto:)\S+(?: +(?:".*"|'.*'|\(.*\)))?$/i;

/** Whether a block only tells where links lead that other blocks name: "[name]: https://…". */
export function isDefinitions(block: string): boolean {
  // Most blocks are told from it by their first letter.
  if (!/^ {0,3}\[/.test(block)) return false;
  return block
    .trimEnd()
    .split("\n")
    .every(line => definition.test(line.trimEnd()));
}

/** Whether a block may name such a link. Numbers alone are citations. */
export const mayNameLinks = (block: string) => /\[[^\][]*[^\d\][][^\][]*\]/.test(block);
