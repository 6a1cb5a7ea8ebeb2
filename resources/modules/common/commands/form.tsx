import { useEffect, useId, useState } from "react";
import { flushSync } from "react-dom";
import {
  Button,
  Checkbox,
  classNames,
  Dialog,
  type DialogProps,
  Notice,
  Select,
  TextField,
} from "../../../../ui/index.ts";
import { failed } from "../notices.ts";
import { texts } from "../texts.ts";
import type { Command, Fields } from "./command.ts";
import { faultOf } from "./faults.ts";
import type { Field } from "./fields.ts";
import { runCommand } from "./running.ts";
import { typeAhead } from "./type-ahead.ts";

export interface OpenForm {
  readonly id: string;
  readonly command: Command;
  readonly fields: Fields;
}

interface FormProps extends Omit<OpenForm, "id"> {
  onClose: () => void;
  /** Gives the keyboard to the document, where the command may have brought the user elsewhere. */
  onClosed: () => void;
}

/**
 * Asks for a command's values and runs it. It is out of the way meanwhile, and comes back with a failure, which can be
 * put right here.
 */
export function CommandForm({ command, fields, onClose, onClosed }: FormProps) {
  const id = useId();
  const [values, setValues] = useState(() =>
    Object.fromEntries(Object.entries(fields).map(([name, { value }]) => [name, value as unknown])),
  );
  const [problem, setProblem] = useState<string>();
  const [place, setPlace] = useState<DialogProps["place"]>("above");
  const [isAside, setAside] = useState(false);
  const shown = Object.entries(fields).filter(([, { when }]) => when?.(values) ?? true);
  useEffect(() => {
    if (place !== "within") return;
    // Whoever has gone on in the document takes it away by an Escape that ends nothing else.
    const press = ({ key, defaultPrevented }: KeyboardEvent) => {
      if (key === "Escape" && !defaultPrevented && !document.querySelector("dialog:modal"))
        onClose();
    };
    addEventListener("keydown", press);
    return () => removeEventListener("keydown", press);
  }, [place, onClose]);

  const submit = async (form: HTMLFormElement) => {
    const faults = shown.map(([name, field]) => faultOf(field, values[name]));
    const at = faults.findIndex(Boolean);
    setProblem(faults[at]);
    if (at >= 0) {
      const field = form.children[at]?.querySelector<HTMLInputElement>("input, textarea");
      field?.focus();
      // What is typed next replaces it.
      return field?.select();
    }
    const focused = document.activeElement as HTMLElement | null;
    const work = runCommand(command, values);
    // What she presses from now on is meant for the document.
    flushSync(() => setPlace("away"));
    const typing = typeAhead(onClosed);
    try {
      await work;
      onClose();
      typing.goOn();
    } catch (error) {
      const isWaiting = typing.end();
      flushSync(() => {
        setProblem(failed(texts.notDone, error));
        // A click may be on its way.
        setPlace("within");
        setAside(!isWaiting);
      });
      if (isWaiting) focused?.focus();
    }
  };
  return (
    <Dialog
      title={command.label}
      className={classNames("command-form", isAside && "command-form-aside")}
      place={place}
      onClose={onClose}
      onClosed={onClosed}
      actions={
        <>
          <Button onClick={onClose}>{texts.cancel}</Button>
          <Button look="primary" type="submit" form={id}>
            {command.verb ?? texts.apply}
          </Button>
        </>
      }
    >
      <form
        id={id}
        noValidate
        onSubmit={event => {
          event.preventDefault();
          void submit(event.currentTarget);
        }}
        onKeyDown={event => {
          if (event.key !== "Enter" || !(event.target instanceof HTMLSelectElement)) return;
          // As in the other fields: the browser would open the list, which Space does.
          event.preventDefault();
          event.currentTarget.requestSubmit();
        }}
      >
        {shown.map(([name, field], index) => (
          <FieldControl
            key={name}
            field={field}
            value={values[name]}
            isFirst={index === 0}
            onChange={value => setValues(all => ({ ...all, [name]: value }))}
          />
        ))}
        {problem && <Notice tone="danger">{problem}</Notice>}
      </form>
    </Dialog>
  );
}

interface ControlProps {
  field: Field;
  value: unknown;
  isFirst: boolean;
  onChange: (value: unknown) => void;
}

function FieldControl({ field, value, isFirst, onChange }: ControlProps) {
  const { label, hint } = field;
  const focus = isFirst ? { "data-autofocus": true } : {};
  const line = { label, hint, ...focus };
  switch (field.kind) {
    case "check":
      return (
        <Checkbox {...focus} checked={value === true} onChange={e => onChange(e.target.checked)}>
          {label}
        </Checkbox>
      );
    case "choice":
      return (
        <div className="field">
          <span className="field-label">{label}</span>
          <Select
            {...focus}
            label={label}
            value={String(value)}
            options={field.choices}
            onChange={onChange}
          />
          {hint && <span className="field-hint">{hint}</span>}
        </div>
      );
    case "lines":
      return (
        <label className="field">
          <span className="field-label">{label}</span>
          <textarea
            {...focus}
            className="input"
            rows={6}
            required={field.required}
            value={String(value)}
            onChange={event => onChange(event.target.value)}
          />
          {hint && <span className="field-hint">{hint}</span>}
        </label>
      );
    case "number":
      // Left to itself: "1," and "-" are on the way to a number, and are none yet.
      return (
        <TextField
          {...line}
          type="number"
          required
          min={field.min}
          max={field.max}
          step={field.step}
          defaultValue={Number(value)}
          onFocus={event => event.target.select()}
          onChange={event => onChange(event.target.valueAsNumber)}
        />
      );
    default:
      return (
        <TextField
          {...line}
          type={field.kind === "colour" ? "color" : field.kind}
          required={field.kind !== "colour" && field.required}
          value={String(value)}
          onFocus={event => event.target.select()}
          onChange={event => onChange(event.target.value)}
        />
      );
  }
}
