import type { IconName } from "../../../../ui/index.ts";
import type { Field } from "./fields.ts";

export type Fields = Readonly<Record<string, Field>>;
export type Values = Readonly<Record<string, unknown>>;

/** Something that the user can do. A page lists its commands anew whenever it is drawn. */
export interface Command<Form = Values> {
  /** Unique in its menu. One with a form gets its "…" by itself. */
  readonly label: string;
  readonly icon?: IconName;
  /** Like "Ctrl+Shift+S" or "Delete"; Ctrl stands for Command on macOS. The first of several is the one shown. */
  readonly keys?: string | readonly string[];
  /** False while it does not apply: a getter where that can change before the page is drawn anew. */
  readonly when?: boolean;
  /** For what is switched on and off. */
  readonly checked?: boolean;
  /**
   * The fields of its form. In the toolbar, a single choice or colour stands there itself and runs the command when
   * it changes: those fields must not come as a promise.
   */
  readonly fields?: () => Fields | Promise<Fields>;
  /** On the button that sends its form, where "apply" would not do. */
  readonly verb?: string;
  /** What it throws is told to the user; a form then stays open as it was filled in. */
  run(values: Form): unknown;
}

/** A command, or a line between two groups of them. */
export type Entry = Command | "-";

export interface CommandMenu {
  readonly label: string;
  readonly entries: readonly Entry[];
}

type ValueOf<F> = F extends Field<infer Value> ? Value : never;

/** A command with a form, whose `run` knows the types of the fields. */
export function command<F extends Fields>(
  line: Command<{ [Name in keyof F]: ValueOf<F[Name]> }> & { fields: () => F | Promise<F> },
): Command {
  return line as Command;
}
