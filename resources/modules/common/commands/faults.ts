import { say } from "../language.ts";
import type { Field } from "./fields.ts";

/** Why a form cannot be sent with a value, in the page's language. The browser would say it in its own. */
export function faultOf(field: Field, value: unknown): string | undefined {
  if (field.kind === "number") return faultOfNumber(field, Number(value));
  const isLacking =
    "required" in field && field.required && !(field.takesBlanks ? value : String(value).trim());
  return isLacking ? say(`Hãy điền “${field.label}”.`, `Fill in “${field.label}”.`) : undefined;
}

type NumberField = Extract<Field, { kind: "number" }>;

function faultOfNumber(field: NumberField, value: number): string | undefined {
  const { label, min, max, step = 1 } = field;
  const isOnStep = step === "any" ? Number.isFinite(value) : Number.isInteger(value / step);
  if (isOnStep && value >= (min ?? -Infinity) && value <= (max ?? Infinity)) return undefined;
  const written = (number: number) => number.toLocaleString("vi");
  const kind =
    step === "any"
      ? say("số", "a number")
      : step === 1
        ? say("số nguyên", "a whole number")
        : say(`bội của ${written(step)}`, `a multiple of ${written(step)}`);
  const from = min === undefined ? "" : say(` từ ${written(min)}`, ` from ${written(min)}`);
  const to = max === undefined ? "" : say(` đến ${written(max)}`, ` to ${written(max)}`);
  return say(`“${label}” cần là ${kind}${from}${to}.`, `“${label}” has to be ${kind}${from}${to}.`);
}
