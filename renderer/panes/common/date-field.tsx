import { useState } from "react";
import { TextField } from "../../../ui/index.ts";
import { useI18n } from "../../i18n/index.ts";

/**
 * A day, or a day with its time, in the form of the browser's own field. That follows the browser's language, so the
 * date stands below in words. A field that is filled in half has no value: it is refused, not taken for empty.
 */
export function DateField({
  label,
  withTime = false,
  value,
  onChange,
}: {
  label: string;
  withTime?: boolean;
  /** "2027-01-05", with "T08:30" when there is a time. */
  value: string;
  onChange: (value: string) => void;
}) {
  const { t, lang } = useI18n();
  const [isHalf, setHalf] = useState(false);
  return (
    <TextField
      type={withTime ? "datetime-local" : "date"}
      label={label}
      value={value}
      hint={value && inWords(value, lang)}
      error={isHalf ? t("dateIsHalf") : undefined}
      onChange={event => {
        setHalf(false);
        onChange(event.target.value);
      }}
      onBlur={event => setHalf(event.target.validity.badInput)}
      onInvalid={event => {
        event.preventDefault();
        setHalf(event.currentTarget.validity.badInput);
      }}
    />
  );
}

/** Whether all date fields below are whole or empty. The first that is not gets the keyboard, and says so. */
export function datesAreWhole(place: ParentNode | null): boolean {
  const fields = [...(place?.querySelectorAll("input") ?? [])];
  const half = fields.find(field => field.validity.badInput);
  half?.checkValidity();
  half?.focus();
  return !half;
}

function inWords(value: string, language: string): string {
  const hasTime = value.includes("T");
  const date = new Date(hasTime ? value : `${value}T00:00`);
  if (Number.isNaN(date.getTime())) return "";
  return new Intl.DateTimeFormat(language, {
    dateStyle: "full",
    ...(hasTime && { timeStyle: "short" }),
  }).format(date);
}
