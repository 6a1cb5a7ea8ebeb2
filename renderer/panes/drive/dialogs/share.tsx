/*
 * Shows who may use an item, lets the user add people or groups, and switches its public link.
 * What is shown merges the details read on opening with the grants and link changes kept in the
 * confirmed map, which outlives the dialog. A guest comes from a suggestion or from a typed
 * address; both go through share(), which records the guest once Drive has accepted. The link
 * takes the same course through switchLink().
 */
import { useState } from "react";
import { Button, Switch, TextField } from "../../../../ui/index.ts";
import { Form, Problem, useBusy, useText } from "../../common/index.ts";
import { useDrive } from "../state.tsx";
import { DriveDialog } from "./frame.tsx";
import { useDetails } from "./use-details.ts";

/**
 * The text for each origin of a right, by the nguon value found in the details.
 */
const sourceLabels = {
  "chu-so-huu": "drOwnerCannotRemove",
  "truc-tiep": "drFullAccess",
  "ke-thua": "drInheritedFromParent",
} as const;
const mostSuggestions = 6;

/**
 * The id is what gets sent, and ten is what the list shows. For a typed address both are the
 * address.
 */
interface Guest {
  loai: "nguoi" | "nhom";
  id: string;
  ten: string;
}

/** An item's details tell neither its guests nor its link: these are what the site has confirmed since the start. */
const confirmed = new Map<string, { added: string[]; hasLink?: boolean }>();

/** Lets colleagues edit an item, and turns its public link on or off. */
export function DriveShareDialog({ mucId }: { mucId: string }) {
  const t = useText();
  const { chon, danhBa, chiaSe, datLink, moHopThoai } = useDrive();
  const chiTiet = useDetails(mucId);
  const [text, setText] = useState("");
  const [isNoAddress, setNoAddress] = useState(false);
  const [, run] = useBusy();
  // Begins with what was confirmed for this item before, so reopening the dialog does not lose it.
  const [granted, setGranted] = useState(confirmed.get(mucId) ?? { added: [] });
  // Writes the map for the next opening and the state for this one; with the map alone nothing
  // would render again. A change to the link leaves the added names as they were, and the other
  // way round.
  function keep(change: Partial<typeof granted>) {
    confirmed.set(mucId, { ...granted, ...change });
    setGranted({ ...granted, ...change });
  }

  const wanted = text.trim();
  // Groups stand before people, which matters once the suggestions are cut to six: with five
  // matching groups and three matching people, one person is shown.
  const directory = [
    ...(danhBa?.nhom ?? []).map(
      ({ id, ten }): Guest => ({ loai: "nhom", id, ten: `${ten} (${t("drDriveGroup")})` }),
    ),
    ...(danhBa?.nguoi ?? []).map(({ id, hoTen }): Guest => ({ loai: "nguoi", id, ten: hoTen })),
  ];
  // Every name includes the empty string, so without the check of wanted an empty field would
  // suggest the whole directory.
  const suggestions = directory.filter(
    ({ ten }) => wanted && ten.toLowerCase().includes(wanted.toLowerCase()),
  );
  const known = (chiTiet.current?.quyen ?? []).map(({ ten, nguon }) => ({
    ten,
    right: t(sourceLabels[nguon]),
  }));
  // Added guests are kept by name alone, so names are what is compared. Once the details list a
  // name, their entry with its real right replaces the added one and the person is not shown
  // twice.
  const people = [
    ...known,
    ...granted.added
      .filter(ten => !known.some(each => each.ten === ten))
      .map(ten => ({ ten, right: t("drCanEdit") })),
  ];
  /** Unknown until it is switched here: the site does not tell. */
  const hasLink = granted.hasLink ?? (chiTiet.current?.link ? true : undefined);

  const close = () => moHopThoai(null);
  // Neither the list, the field nor the follow-up is touched when Drive refuses, so the typed text
  // stays and a close passed as then does not happen.
  const share = ({ loai, id, ten }: Guest, then?: () => void) =>
    run(async () => {
      if (!(await chiaSe(mucId, loai, id, "sua"))) return;
      // The Set keeps a guest who is shared with twice from appearing twice; the names also serve
      // as keys of the list.
      keep({ added: [...new Set([...granted.added, ten])] });
      setText("");
      then?.();
    });
  function shareTyped(then?: () => void) {
    setNoAddress(!wanted.includes("@"));
    if (wanted.includes("@")) void share({ loai: "nguoi", id: wanted, ten: wanted }, then);
  }
  // The new position is kept after Drive has confirmed it, so a refused change leaves the switch
  // where it was.
  const switchLink = (on: boolean) =>
    run(async () => {
      if (await datLink(mucId, on)) keep({ hasLink: on });
    });

  return (
    <DriveDialog
      title={`${t("drShare")}  ·  ${chon?.ten ?? ""}`}
      actions={
        // Whoever is done with an address in the field believes it shared.
        <Button look="primary" onClick={() => (wanted ? shareTyped(close) : close())}>
          {t("drDone")}
        </Button>
      }
    >
      <Form className="pane-pair" onSend={() => wanted && shareTyped()}>
        <TextField
          data-autofocus
          label={t("drAddPersonOrGroup")}
          hint={t("drShareNeedsEmail")}
          error={isNoAddress ? t("drShareNeedsEmail") : undefined}
          value={text}
          onChange={event => {
            // The error belongs to the text that was tried, so the next edit removes it.
            setNoAddress(false);
            setText(event.target.value);
          }}
        />
        {suggestions.slice(0, mostSuggestions).map(guest => (
          <button
            key={guest.loai + guest.id}
            type="button"
            className="pane-item"
            onClick={() => share(guest)}
          >
            {guest.ten}
          </button>
        ))}
      </Form>
      <section className="pane-stack">
        <h3>{t("drWhoHasAccess")}</h3>
        <Problem text={chiTiet.error} onRetry={chiTiet.reload} />
        <ul className="pane-list">
          {people.map(({ ten, right }) => (
            <li key={ten} className="pane-row">
              <span className="pane-avatar" aria-hidden="true">
                {[...ten.trim()][0]?.toUpperCase()}
              </span>
              <span className="pane-pair pane-grow">
                <span className="pane-line">{ten}</span>
                <span className="pane-note">{right}</span>
              </span>
            </li>
          ))}
        </ul>
        <p className="pane-note">{t("drGuestsUnknown")}</p>
      </section>
      <div className="pane-row">
        <span className="pane-pair pane-grow">
          <strong>{t("drPublicLink")}</strong>
          <span className="pane-note">
            {t(hasLink === undefined ? "drLinkUnknown" : "drPublicLinkHint")}
          </span>
        </span>
        {hasLink === undefined ? (
          <>
            <Button onClick={() => switchLink(false)}>{t("drOff")}</Button>
            <Button onClick={() => switchLink(true)}>{t("drOn")}</Button>
          </>
        ) : (
          <Switch
            aria-label={t("drPublicLink")}
            checked={hasLink}
            onChange={() => switchLink(!hasLink)}
          />
        )}
      </div>
    </DriveDialog>
  );
}
