/** What is put into the text after it has been read, such as a picture: the user writes on meanwhile. */
import { Plugin, PluginKey, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { comingChange } from "../../common/index.ts";
import { dispatchAsOne } from "./one-step.ts";

export interface Place {
  from: number;
  to: number;
}

/** In the order in which they were asked for, which is also that in which they stand at one place. */
const waiting = new PluginKey<Place[]>();

export const landingPlaces = (): Plugin =>
  new Plugin<Place[]>({
    key: waiting,
    state: {
      init: () => [],
      apply(tr, places) {
        if (tr.docChanged) follow(places, tr);
        return places;
      },
    },
  });

function follow(places: readonly Place[], tr: Transaction): void {
  const landed = places.indexOf(tr.getMeta(waiting));
  for (const [index, place] of places.entries()) {
    const isBehind = landed >= 0 && index > landed;
    const end = tr.mapping.mapResult(place.to, isBehind ? 1 : -1);
    place.from = isBehind ? end.pos : tr.mapping.map(place.from, -1);
    // What was selected may have been typed over, and what has taken its place is to stay.
    place.to = end.deletedBefore ? place.from : Math.max(place.from, end.pos);
  }
}

const placesOf = (view: EditorView) => waiting.getState(view.state) ?? [];

/** The place of what is selected now, or another one, for something that the user is yet to choose. */
export function keepPlace(view: EditorView, { from, to }: Place = view.state.selection): Place {
  const place = { from, to };
  placesOf(view).push(place);
  return place;
}

export function forgetPlace(view: EditorView, place: Place): void {
  const places = placesOf(view);
  if (places.includes(place)) places.splice(places.indexOf(place), 1);
}

/** Puts what `read` gives in the place of what is selected now. The caret goes behind it if it is still there. */
export function land<T>(
  view: EditorView,
  read: Promise<T>,
  put: (tr: Transaction, made: T) => Transaction,
  place = keepPlace(view),
): Promise<void> {
  const landing = read
    .then(made => {
      const { tr, selection } = view.state;
      const isThere = selection.from === place.from && selection.to === place.to;
      if (!isThere) {
        const [start, end] = [tr.doc.resolve(place.from), tr.doc.resolve(place.to)];
        tr.setSelection(TextSelection.between(start, end));
      }
      put(tr, made);
      if (!isThere) tr.setSelection(selection.getBookmark().map(tr.mapping).resolve(tr.doc));
      dispatchAsOne(view, tr.setMeta(waiting, place).scrollIntoView());
    })
    .finally(() => forgetPlace(view, place));
  return comingChange(landing);
}
