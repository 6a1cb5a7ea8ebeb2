import { type ComponentProps, type ReactNode, useId } from "react";
import { classNames } from "./class-names.ts";

export interface Option<T extends string> {
  value: T;
  label: ReactNode;
}

interface ChoiceProps<T extends string> {
  label: string;
  /** Nothing while it is not known yet. */
  value: T | undefined;
  options: readonly Option<T>[];
  onChange: (value: T) => void;
  disabled?: boolean;
  className?: string;
}

/** One of several, in a list that opens. */
export function Select<T extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
  className,
  ...rest
}: ChoiceProps<T> & { "data-autofocus"?: boolean }) {
  return (
    <select
      {...rest}
      className={classNames("select", className)}
      aria-label={label}
      value={value}
      disabled={disabled}
      onChange={event => onChange(event.target.value as T)}
    >
      {options.map(option => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </select>
  );
}

/** One of a few, all in sight. */
export function Segments<T extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
  className,
}: ChoiceProps<T>) {
  const name = useId();
  return (
    <fieldset className={classNames("segments", className)} aria-label={label} disabled={disabled}>
      {options.map(option => (
        <label key={option.value} className="segment">
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          {option.label}
        </label>
      ))}
    </fieldset>
  );
}

/** A box to tick, with its text beside it. */
export function Checkbox({ children, className, ...rest }: ComponentProps<"input">) {
  return (
    <label className={classNames("check", className)}>
      <input type="checkbox" {...rest} />
      <span>{children}</span>
    </label>
  );
}

/** On or off, at once. Named by the label around it or by `aria-label`. */
export function Switch({ className, ...rest }: ComponentProps<"input">) {
  return (
    // biome-ignore lint/a11y/useAriaPropsForRole: a checkbox tells its state by itself
    <input type="checkbox" role="switch" {...rest} className={classNames("switch", className)} />
  );
}
