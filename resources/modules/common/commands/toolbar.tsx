/*
 * Draws commands as tools whose shape depends on their fields. A single choice becomes a menu, a
 * single colour a picker, and both hand the chosen value to `startCommand`, which then needs no
 * form. What remains is a plain button that starts the command without values.
 */
import { useEffect, useRef } from "react";
import { afterMenu, Button, Icon, IconButton, MenuButton, MenuItem } from "../../../../ui/index.ts";
import type { Command, Entry } from "./command.ts";
import type { Field } from "./fields.ts";
import { keysOf } from "./keys.ts";
import { startCommand } from "./running.ts";

/** The everyday commands, always in sight. */
export function Toolbar({ entries }: { entries: readonly Entry[] }) {
  return entries.map((entry, index) =>
    entry === "-" ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place
      <span key={index} className="tool-separator" />
    ) : (
      <Tool key={entry.label} command={entry} />
    ),
  );
}

function Tool({ command }: { command: Command }) {
  const { label, icon, checked } = command;
  const disabled = command.when === false;
  // Without exactly one field, `field` is undefined and the code falls through to the button at
  // the end.
  const [name = "", field] = onlyFieldOf(command) ?? [];
  const choose = (value: string) => startCommand(command, { [name]: value });
  if (field?.kind === "choice") {
    const { value, choices } = field;
    // A value that is none of the choices marks no item, and is shown itself.
    const now = choices.find(choice => choice.value === value);
    // Such as a size of 13.5, which people write with a comma.
    const shown = now?.label ?? value.replace(/^(\d+)\.(\d+)$/, "$1,$2");
    return (
      <MenuButton
        label={label}
        className="select tool-choice"
        disabled={disabled}
        face={<span className="tool-choice-shown">{shown}</span>}
      >
        {choices.map(choice => (
          <MenuItem
            key={choice.value}
            chosen={choice === now}
            onClick={() => afterMenu(() => choose(choice.value))}
          >
            {choice.label}
          </MenuItem>
        ))}
      </MenuButton>
    );
  }
  if (field?.kind === "colour") {
    return <ColourTool command={command} value={field.value} onChoose={choose} />;
  }
  const [keys] = keysOf(command);
  const button = {
    small: true,
    disabled,
    "aria-pressed": checked,
    onMouseDown: keepKeyboard,
    // No values are given, so a command with several fields opens its form.
    onClick: () => startCommand(command),
  };
  if (icon)
    return (
      <IconButton
        {...button}
        icon={icon}
        label={label}
        aria-keyshortcuts={keys?.replace("Ctrl", "Control")}
      />
    );
  return (
    <Button {...button} look="quiet">
      {label}
    </Button>
  );
}

/** What is pressed in the toolbar leaves the caret, and what is selected, in the document. */
function keepKeyboard(event: { preventDefault(): void }): void {
  // The focus moves as the default action of a mousedown; the click still follows.
  event.preventDefault();
}

function onlyFieldOf(command: Command): [string, Field] | undefined {
  // Runs at each render. A Promise has no entries, so a command that looks its fields up gets the
  // plain button.
  const fields = Object.entries(command.fields?.() ?? {});
  return fields.length === 1 ? fields[0] : undefined;
}

interface ColourProps {
  command: Command;
  value: string;
  onChoose: (colour: string) => void;
}

function ColourTool({ command: { label, icon = "pencil", when }, value, onChoose }: ColourProps) {
  const input = useRef<HTMLInputElement>(null);
  // React tells of every colour that the pointer passes, and each would be a step of undo.
  useEffect(() => {
    const picker = input.current;
    if (!picker) return;
    // Assigned to the element itself, this hears the browser's own change event, when a colour is
    // settled. The effect runs after every render and replaces the handler, so it calls the latest
    // `onChoose` and needs no cleanup.
    picker.onchange = () => onChoose(picker.value);
  });
  return (
    <label
      className="icon-button icon-button-small tool-colour"
      title={label}
      onMouseDown={keepKeyboard}
    >
      <Icon name={icon} size={16} />
      <span className="tool-swatch" style={{ background: value }} />
      <input
        ref={input}
        type="color"
        aria-label={label}
        disabled={when === false}
        onClick={({ currentTarget }) => {
          // React does not control this input, so it takes the current colour at the click, before
          // the picker opens.
          currentTarget.value = value;
        }}
      />
    </label>
  );
}
