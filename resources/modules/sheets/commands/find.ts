import { type Command, textsOf } from "../../common/index.ts";

const texts = textsOf({
  find: ["Tìm", "Find"],
  next: ["Tìm tiếp", "Find next"],
});

/** What the page does to find something. */
export interface Finding {
  /** Whether there is a text to go on with. */
  readonly isBegun: boolean;
  open(): void;
  goOn(): Promise<void>;
}

export const findCommands = ({ isBegun, open, goOn }: Finding): Command[] => [
  // Whoever is used to Ctrl+H for replacing finds the search, and writes over no cell.
  { label: texts.find, icon: "search", keys: ["Ctrl+F", "Ctrl+H"], run: open },
  { label: texts.next, keys: "F3", run: isBegun ? goOn : open },
];
