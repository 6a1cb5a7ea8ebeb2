/** The fields of a command's form. Each stands with the value that it has when the form opens. */

export interface Choice<Value extends string = string> {
  readonly value: Value;
  readonly label: string;
}

interface Described {
  readonly hint?: string;
  /** Says whether the field shows, by the values of all. One that is hidden keeps its value. */
  readonly when?: (values: Readonly<Record<string, unknown>>) => boolean;
}
interface TextOptions extends Described {
  readonly required?: boolean;
  /** Blanks alone are a value too, as for a search. */
  readonly takesBlanks?: boolean;
}
interface NumberOptions extends Described {
  readonly min?: number;
  readonly max?: number;
  /** 1 when absent. */
  readonly step?: number | "any";
}

type Kind =
  | ({ readonly kind: "text" | "lines" | "password"; readonly value: string } & TextOptions)
  | ({ readonly kind: "number"; readonly value: number } & NumberOptions)
  | { readonly kind: "choice"; readonly value: string; readonly choices: readonly Choice[] }
  | { readonly kind: "colour"; readonly value: string }
  | { readonly kind: "check"; readonly value: boolean };

export type Field<Value = unknown> = Kind &
  Described & { readonly label: string; readonly value: Value };

function textField(kind: "text" | "lines" | "password") {
  return (label: string, value = "", options: TextOptions = {}): Field<string> => ({
    kind,
    label,
    value,
    ...options,
  });
}

export const field = {
  text: textField("text"),
  lines: textField("lines"),
  password: textField("password"),
  number(label: string, value: number, options: NumberOptions = {}): Field<number> {
    return { kind: "number", label, value, ...options };
  },
  /** One of several: a list, or a record of labels by their values. */
  choice<Value extends string>(
    label: string,
    value: NoInfer<Value>,
    among: readonly Choice<Value>[] | Readonly<Record<Value, string>>,
    options: Described = {},
  ): Field<Value> {
    const choices = Array.isArray(among)
      ? among
      : Object.entries(among).map(([value, label]) => ({ value, label }));
    return { kind: "choice", label, value, choices, ...options };
  },
  /** Written "#rrggbb". */
  colour(label: string, value: string, options: Described = {}): Field<string> {
    return { kind: "colour", label, value, ...options };
  },
  check(label: string, value = false, options: Described = {}): Field<boolean> {
    return { kind: "check", label, value, ...options };
  },
};
