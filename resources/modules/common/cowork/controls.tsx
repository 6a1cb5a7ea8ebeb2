/*
 * Turns the state of a visit into one line about the company and a menu beside it. Both are worked
 * out from `cowork` at each render and nothing is kept here, so the entry for leaving gives way to
 * the one for joining as soon as the room is gone.
 */
import { Icon, MenuButton } from "../../../../ui/index.ts";
import { command, type Entry } from "../commands/command.ts";
import { field } from "../commands/fields.ts";
import { MenuEntries } from "../commands/menu-bar.tsx";
import { filled } from "../language.ts";
import { notices } from "../notices.ts";
import "./cowork.css";
import { texts } from "./texts.ts";
import type { Cowork } from "./use-cowork.ts";

/** For a frame's `aside`: who is there, and the menu that invites, joins and leaves. */
export function CoworkControls({ cowork }: { cowork: Cowork }) {
  const { state, people, room } = cowork;
  const entries: Entry[] = [
    command({
      label: texts.invite,
      fields: () => ({
        guest: field.text(texts.guest, "", { required: true, hint: texts.guestHint }),
      }),
      // The notice waits for the invitation, so one that fails is never told as done.
      async run({ guest }) {
        await cowork.invite(guest);
        notices.done(filled(texts.invited, guest.trim()));
      },
    }),
    room
      ? { label: texts.leave, run: () => room.leave() }
      : { label: texts.join, when: cowork.hasFile, run: cowork.join },
  ];
  const names = people.map(({ name }) => name).join(", ");
  // An empty `names` means that nobody else is there. A single name is enough to drop the warning,
  // even in a room on this computer.
  const isCutOff = state === "inside" && !names && room?.isOnThisComputer;
  const nobody = isCutOff ? texts.unreached : texts.alone;
  // Inside, names go before the words for being alone. Outside this is false, so no status is
  // drawn at all; the other states have words under their own names.
  const company = state === "inside" ? names || nobody : state !== "outside" && texts[state];
  return (
    <span className="cowork">
      {company && (
        <span
          className="cowork-company"
          role="status"
          data-state={isCutOff ? "away" : state}
          title={company}
        >
          {company}
        </span>
      )}
      <MenuButton
        label={texts.together}
        className="icon-button icon-button-small"
        face={<Icon name="people" size={18} />}
      >
        <MenuEntries entries={entries} />
      </MenuButton>
    </span>
  );
}
