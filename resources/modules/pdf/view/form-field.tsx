import type { MouseEvent, SelectHTMLAttributes } from "react";
import type { PdfFormValue } from "../../../../bridge/records/pdf.ts";
import { notices } from "../../common/index.ts";
import { canFill, fillField, state, useEditor } from "../editor.ts";
import type { Item } from "../edits/items.ts";
import { signIn } from "../edits/signatures.ts";
import type { Widget } from "../reader/annotations.ts";
import { placeOf, type View } from "../reader/page.ts";
import { texts } from "../texts.ts";
import { isAsInFile, isPressed } from "./filled.ts";

interface FormFieldProps {
  widget: Widget;
  view: View;
  pageIndex: number;
  items: readonly Item[];
  /** Whether the page's picture is that of the file as it was read last. */
  isDrawn: boolean;
  /** Whether the host has drawn what was put into it. */
  isFilled: boolean;
  isTyped: boolean;
  /** Hears that the field has got the keyboard, and that it has lost it. */
  onTyping(name: string | undefined): void;
}

/** A box of a form, as an unseen control over a picture of it. While it is typed in, the control shows. */
export function FormField(props: FormFieldProps) {
  const { widget, view, pageIndex, items, isDrawn, isFilled, isTyped, onTyping } = props;
  const { kind, name, rect, onValue } = widget;
  const filled = useEditor(state => state.edits.values[name]);
  const value = filled?.value ?? widget.value;
  const chosen = filled?.chosen ?? widget.chosen;
  const isOn = filled ? isPressed(filled, widget, pageIndex) : widget.isOn;
  const showsInPage = isDrawn && widget.isDrawn && isAsInFile(widget, filled, pageIndex);
  const disabled = !useEditor(canFill);
  const place = placeOf(view, rect);
  const fontSize = widget.fontSize
    ? widget.fontSize * view.scale
    : Math.min(12 * view.scale, 0.7 * place.height);
  const control = {
    className: "form-field",
    "aria-label": widget.label,
    disabled,
    style: { ...place, fontSize },
    // Only a text has an undo of its own: on a tick, the browser's takes back what was typed elsewhere.
    "data-commands": kind === "text" ? undefined : "",
    "data-drawn": !isTyped && (showsInPage || isFilled) ? "" : undefined,
    "data-empty": value || isOn ? undefined : "",
  };
  const fill = (value: string, more?: Partial<PdfFormValue>, step?: string) => {
    fillField({ kind, name, value, ...more }, step);
    void tellOfCalculations();
  };

  if (kind === "signature") {
    if (items.some(item => "formFieldName" in item && item.formFieldName === name)) return null;
    return (
      <button type="button" {...control} onClick={() => signIn({ name, rect, pageIndex, view })}>
        {texts.signHere}
      </button>
    );
  }
  if (kind === "check" || kind === "radio") {
    const type = kind === "check" ? "checkbox" : "radio";
    return (
      <input
        type={type}
        {...control}
        checked={isOn}
        onChange={({ target: { checked } }) =>
          fill(checked ? onValue : "", { checked, button: { pageIndex, rect } })
        }
      />
    );
  }
  if (widget.takesSeveral) {
    const choose = (chosen: string[]) => fill(chosen[0] ?? "", { chosen });
    return <Choices {...{ widget, control, choose, chosen }} />;
  }
  if (kind === "choice") {
    const isListed = !value || widget.options.some(option => option.exportValue === value);
    return (
      <select {...control} value={value} onChange={event => fill(event.target.value)}>
        <option value="" />
        {!isListed && <option>{value}</option>}
        {widget.options.map(({ exportValue, displayValue }) => (
          <option key={exportValue} value={exportValue}>
            {displayValue}
          </option>
        ))}
      </select>
    );
  }
  const Field = widget.isMultiline ? "textarea" : "input";
  return (
    <Field
      {...control}
      type={widget.isPassword ? "password" : undefined}
      value={value}
      maxLength={widget.maxLength}
      onChange={event => fill(event.target.value, {}, name)}
      onFocus={() => onTyping(name)}
      onBlur={() => onTyping(undefined)}
    />
  );
}

let isToldOfCalculations = false;

/** Once, as soon as a total may no longer be true. */
async function tellOfCalculations(): Promise<void> {
  if (isToldOfCalculations) return;
  isToldOfCalculations = true;
  if (await state.reader?.hasCalculations()) notices.note(texts.notCalculated);
}

interface ChoicesProps {
  widget: Widget;
  control: SelectHTMLAttributes<HTMLSelectElement>;
  chosen: readonly string[];
  choose(chosen: string[]): void;
}

/** A list in which each click turns one choice on or off. By itself a list lets go of all others. */
function Choices({ widget, control, chosen, choose }: ChoicesProps) {
  const toggle = (event: MouseEvent<HTMLOptionElement>) => {
    event.preventDefault();
    event.currentTarget.closest("select")?.focus();
    choose([...new Set(chosen).symmetricDifference(new Set([event.currentTarget.value]))]);
  };
  return (
    <select
      multiple
      {...control}
      value={chosen}
      onChange={event => choose(Array.from(event.target.selectedOptions, ({ value }) => value))}
    >
      {widget.options.map(({ exportValue, displayValue }) => (
        <option key={exportValue} value={exportValue} onMouseDown={toggle}>
          {displayValue}
        </option>
      ))}
    </select>
  );
}
