/*
 * Builds the first tab out of cards that read the shared state of `useRilla`. Posts are the
 * exception: their card fetches them itself when there is a connection. Clicking a post or a note
 * only switches tabs through `showTab`; it does not say which entry was clicked.
 */
import { useCallback } from "react";
import { Badge, Button } from "../../../../ui/index.ts";
import { initialsOf } from "../../../account/index.ts";
import { Card, Loading, Problem, useBusy, useRead, useText } from "../../common/index.ts";
import { NoteMarks } from "../pieces.tsx";
import type { RillaNote } from "../records.ts";
import { CheckinCard } from "../screens/check-in.tsx";
import { useRilla } from "../state.tsx";
import { timeOfDay } from "../times.ts";
import { CalendarCard } from "./calendar-card.tsx";
import { Slots } from "./slots.tsx";
import { TasksCard } from "./tasks-card.tsx";

const mostPosts = 3;
const mostNotes = 5;

/** The day at a glance; each entry leads to its tab. */
export function RillaOverview() {
  // The calendar stands outside the condition because this screen also appears without a
  // connection, when the other cards would have nothing to show.
  const { isLoaded } = useRilla();
  return (
    <>
      {isLoaded && (
        <div className="pane-columns">
          <CheckinCard />
          <PostsCard />
          <TasksCard />
          <NotesCard />
        </div>
      )}
      <CalendarCard />
    </>
  );
}

function PostsCard() {
  const t = useText();
  const { site, connected, userName, showTab } = useRilla();
  // Kept the same between renders, as `useRead` depends on the identity of the function it gets;
  // it changes only with the site.
  const readPosts = useCallback(() => site.loadMessages(null), [site]);
  const { value = [], error, loading, reload } = useRead(connected ? readPosts : undefined);
  // Sorted into a copy, so the value held by `useRead` keeps its order. The newest come first, by
  // comparing `creation` as text.
  const latest = value.toSorted((a, b) => b.creation.localeCompare(a.creation)).slice(0, mostPosts);
  return (
    <Card title={t("rillaOverviewPostsTitle")} tools={<Badge>{t("rillaOverviewPostsChip")}</Badge>}>
      <Problem text={error} onRetry={reload} />
      {loading && <Loading />}
      <Slots count={loading || error ? 0 : mostPosts}>
        {latest.map(({ name, owner, content, creation }) => (
          <button
            key={name}
            type="button"
            className="pane-item"
            onClick={() => showTab("tin-nhan")}
          >
            <span className="pane-avatar" aria-hidden="true">
              {owner ? initialsOf(userName(owner)) : "?"}
            </span>
            <span className="pane-pair pane-grow">
              <span className="pane-line">{content}</span>
              <span className="pane-note">
                {userName(owner)} · {timeOfDay(creation)}
              </span>
            </span>
          </button>
        ))}
      </Slots>
    </Card>
  );
}

/**
 * The place of a title here is the number that `groupOf` gives, so the two must change together.
 */
const noteGroups = [
  "rillaOverviewNotesPinned",
  "rillaOverviewNotesReminders",
  "rillaOverviewNotesRecent",
] as const;
/**
 * Pinned wins: a pinned note with a reminder is in group 0, not 1.
 */
const groupOf = (note: RillaNote) => (note.pinned ? 0 : note.reminder_at ? 1 : 2);

/**
 * Sorts by group, then puts notes with a reminder first, then the last modified. The reminder step
 * matters only among pinned notes, since the other groups are uniform in it. The cut comes after
 * the sorting and counts all groups together: with four pinned notes and three with reminders, one
 * reminder is shown and no recent note.
 */
function overviewNotes(notes: readonly RillaNote[]): RillaNote[] {
  return notes
    .toSorted(
      (a, b) =>
        groupOf(a) - groupOf(b) ||
        Number(!a.reminder_at) - Number(!b.reminder_at) ||
        b.modified.localeCompare(a.modified),
    )
    .slice(0, mostNotes);
}

function NotesCard() {
  const t = useText();
  const { connected, notes, addNote, showTab } = useRilla();
  const [busy, run] = useBusy();
  const shown = overviewNotes(notes);
  // The tab changes only when `addNote` gives a truthy result; otherwise the user stays here.
  const add = async () => {
    if (await addNote(t("rillaNewNote"))) showTab("ghi-chu");
  };
  // A missing connection disables the button outright, while a running add is only announced
  // through `aria-disabled`, which does not take the focus away.
  const quickNote = (
    <Button small icon="plus" disabled={!connected} aria-disabled={busy} onClick={() => run(add)}>
      {t("rillaQuickNote")}
    </Button>
  );
  return (
    <Card title={t("rillaOverviewNotesTitle")} tools={quickNote}>
      {shown.length === 0 && <p className="pane-note">{t("rillaOverviewNoNotes")}</p>}
      {noteGroups.map((title, index) => (
        <div key={title}>
          <h3 className="pane-note">{t(title)}</h3>
          <Slots count={1}>
            {shown
              .filter(note => groupOf(note) === index)
              .map(note => (
                <button
                  key={note.name}
                  type="button"
                  className="pane-item"
                  onClick={() => showTab("ghi-chu")}
                >
                  <span className="pane-grow pane-line">{note.title}</span>
                  <NoteMarks note={note} />
                </button>
              ))}
          </Slots>
        </div>
      ))}
    </Card>
  );
}
