/** Turning, moving and deleting pages. Each is named by its place in the order shown. */
import { change, set, state } from "../editor.ts";

export function turnPage(place: number, degrees: number): void {
  const { order, turns } = state.edits;
  // Turns are kept under the page's index in the file, so they stay with the page when it moves.
  const index = order[place] ?? -1;
  // Adding 360 keeps a turn to the left from going below zero: 0 - 90 becomes 270.
  change({ turns: { ...turns, [index]: ((turns[index] ?? 0) + degrees + 360) % 360 } });
}

export function movePage(from: number, to: number): void {
  const { order } = state.edits;
  if (from === to) return;
  // `to` counts in the list without the moved page: in [0, 1, 2], from 0 to 2 gives [1, 2, 0].
  change({ order: order.toSpliced(from, 1).toSpliced(to, 0, ...order.slice(from, from + 1)) });
  requestAnimationFrame(() => showPage(to));
}

/** The last page stays. */
export function deletePage(place: number): void {
  const { order } = state.edits;
  if (order.length < 2) return;
  change({ order: order.toSpliced(place, 1) });
  // `order` is still the list before the deletion, so its length less 2 is the last place that
  // remains.
  set({ current: Math.min(state.current, order.length - 2), selected: undefined });
}

export function showPage(place: number): void {
  const sheet = document.querySelectorAll(".sheet")[place];
  if (!sheet?.parentElement) return;
  sheet.parentElement.scrollTop +=
    sheet.getBoundingClientRect().top - sheet.parentElement.getBoundingClientRect().top - 12;
  set({ current: place });
}
