/*
 * Shows beside the document's name how its saving stands and where the file lies. The state comes
 * from the parent, while `Status` asks the host for the place itself, once at the start and again
 * at each `onMoved`. Answers may come out of order, so only the one to the latest question counts.
 */
import { useEffect, useState } from "react";
import type { Whereabouts } from "../../../../bridge/records/document-page.ts";
import { host } from "../host.ts";
import { filled } from "../language.ts";
import { texts } from "../texts.ts";

export type DocumentState = "loading" | "clean" | "dirty" | "saving";

const stateTexts = {
  loading: texts.loading,
  clean: texts.saved,
  dirty: texts.unsaved,
  saving: texts.saving,
};
const placeTexts: Readonly<Record<Extract<Whereabouts, string>, string>> = {
  computer: texts.onComputer,
  drive: texts.onDrive,
  sending: texts.sending,
  unsent: texts.unsent,
  replaced: texts.replaced,
  reading: texts.reading,
};

const timeParts = {
  hour: "2-digit",
  minute: "2-digit",
  day: "numeric",
  month: "numeric",
  year: "numeric",
} as const;

function textOf(place: Whereabouts): string {
  if (typeof place === "string") return placeTexts[place];
  const time = new Date(place.from).toLocaleString("vi", timeParts);
  return filled(texts.asOf, time);
}

/** Whether the document is saved, and where; from the start, whether it can be. */
export function Status({ path, state }: { path: string | null; state: DocumentState }) {
  // A new document that is still untouched has no path, so it is "clean" without being saved, and
  // no state is shown.
  const isSaved = path !== null && state === "clean";
  const [place, setPlace] = useState<Whereabouts>();
  useEffect(() => {
    if (!path) return;
    let asked = 0;
    const look = async () => {
      // If a second question is put before the first is answered, `asked` is 2 and the answer to 1
      // is dropped. The cleanup counts on for the same reason.
      const question = ++asked;
      const found = await host.places.whereabouts();
      // "reading" is told in other states too, such as while the document loads; other places only
      // once it is saved.
      if (question === asked && (isSaved || found === "reading")) setPlace(found);
    };
    void look();
    const stop = host.places.onMoved(look);
    return () => {
      asked++;
      stop();
      // What was true before a change is not said again after it.
      setPlace(last => (last === "reading" ? last : undefined));
    };
  }, [isSaved, path]);

  return (
    <span className="document-status" role="status">
      {(isSaved || state !== "clean") && <span>{stateTexts[state]}</span>}
      {place && (
        <span data-place={typeof place === "string" ? place : "older"}>{textOf(place)}</span>
      )}
    </span>
  );
}
