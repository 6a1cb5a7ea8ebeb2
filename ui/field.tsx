import { type ComponentProps, type InputEvent, type ReactNode, useId } from "react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";

export interface TextFieldProps extends ComponentProps<"input"> {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
}

/** What the browser, whose language is its own, parts whole numbers and decimals with. It would pass over the other sign. */
const decimalSign = (0.5).toLocaleString().replace(/\d/g, "");

/** Takes a number in either way of writing: "1,5" must not become 15. */
function takeDecimalSign(event: InputEvent<HTMLInputElement>): void {
  // One that is pasted comes as a whole.
  const taken = event.data?.replace(/^([^.,]*)[.,]([^.,]*)$/, `$1${decimalSign}$2`);
  if (!taken || taken === event.data) return;
  event.preventDefault();
  document.execCommand("insertText", false, taken);
}

/** A line of text with its label above, and below it a hint or what is wrong. */
export function TextField({ label, hint, error, className, ...rest }: TextFieldProps) {
  const id = useId();
  const note = error ?? hint;
  return (
    <div className={classNames("field", className)}>
      <label className="field-label" htmlFor={id}>
        {label}
      </label>
      <input
        type="text"
        onBeforeInput={rest.type === "number" ? takeDecimalSign : undefined}
        {...rest}
        id={id}
        className="input"
        aria-invalid={error ? true : undefined}
        aria-describedby={note ? `${id}-note` : undefined}
      />
      {note && (
        <span id={`${id}-note`} className={error ? "field-error" : "field-hint"}>
          {note}
        </span>
      )}
    </div>
  );
}

export interface SearchFieldProps extends ComponentProps<"input"> {
  label: string;
}

/** A field that narrows down what is shown; its label is its placeholder. */
export function SearchField({ label, className, ...rest }: SearchFieldProps) {
  return (
    <div className={classNames("search", className)}>
      <Icon name="search" size={16} />
      <input type="search" placeholder={label} {...rest} aria-label={label} className="input" />
    </div>
  );
}

/** Puts a label above a control that is no line of text. */
export function Labelled({ label, children }: { label: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className="field">
      <span className="field-label">{label}</span>
      {children}
    </label>
  );
}
