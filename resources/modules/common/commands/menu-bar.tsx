/*
 * Draws a button for each menu and its entries below: "-" becomes a line, a command an item with
 * the first of its keys. A click goes through `afterMenu` to `startCommand`, which opens a form or
 * runs the command.
 */
import { afterMenu, MenuButton, MenuItem } from "../../../../ui/index.ts";
import type { CommandMenu, Entry } from "./command.ts";
import { shownKeys } from "./keys.ts";
import { startCommand } from "./running.ts";

/** A button for each menu, with its commands below it. */
export function MenuBar({ menus }: { menus: readonly CommandMenu[] }) {
  return menus.map(({ label, entries }) => (
    <MenuButton
      key={label}
      label={label}
      title={undefined}
      className="menu-bar-button"
      face={<span aria-hidden>{label}</span>}
    >
      <MenuEntries entries={entries} />
    </MenuButton>
  ));
}

/**
 * `fields` is only tested here, not called, to add the "…". An absent `checked` passes no `chosen`
 * at all, unlike false.
 */
export function MenuEntries({ entries }: { entries: readonly Entry[] }) {
  return entries.map((entry, index) =>
    entry === "-" ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place
      <hr key={index} className="menu-separator" />
    ) : (
      <MenuItem
        key={entry.label}
        note={shownKeys(entry)}
        disabled={entry.when === false}
        {...(entry.checked === undefined ? {} : { chosen: entry.checked })}
        onClick={() => afterMenu(() => startCommand(entry))}
      >
        {entry.fields ? `${entry.label}…` : entry.label}
      </MenuItem>
    ),
  );
}
