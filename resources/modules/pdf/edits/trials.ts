/**
 * Not every file lets the text and the pictures that it has be changed. The host tries each such change as soon as it
 * is made. What a save could not hold is taken back then, so that it never keeps the user's other work from the disk.
 */
import type { PdfObstacle } from "../../../../bridge/records/pdf.ts";
import { filled, notices, reasonOf } from "../../common/index.ts";
import { type Edits, set, state, subscribe } from "../editor.ts";
import type { Reader } from "../reader/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { type Item, isAsInFile, rewritesPage, type Text } from "./items.ts";
import { requestOf } from "./request.ts";

/** What the host could save, by page. */
const passed = new WeakMap<Reader, Map<number, readonly Item[]>>();
const passedOn = (reader: Reader) => {
  const known = passed.get(reader) ?? new Map<number, readonly Item[]>();
  passed.set(reader, known);
  return known;
};
let trying: Promise<boolean> | undefined;

subscribe(() => {
  if (untried()) void allTried();
});

/** Resolves when the host knows all changes; false when one of them was taken back. */
export function allTried(): Promise<boolean> {
  trying ??= tryAll().finally(() => {
    trying = undefined;
  });
  return trying;
}

/** Why a save could not hold this text beside the other changes of its page; null when it can. */
export async function obstacleToText(text: Text): Promise<PdfObstacle | null> {
  const { reader } = state;
  if (!reader || !rewritesPage(text)) return null;
  const others = changedOn(text.pageIndex).filter(({ id }) => id !== text.id);
  const items = [...others, text];
  const obstacle = await obstacleTo(reader, items);
  if (!obstacle && !isAsInFile(text)) passedOn(reader).set(text.pageIndex, items);
  return obstacle;
}

const changedOn = (pageIndex: number) =>
  state.edits.items.filter(item => item.pageIndex === pageIndex && rewritesPage(item));

function untried() {
  const { reader, edits, isBusy } = state;
  if (!reader || isBusy) return undefined;
  const known = passedOn(reader);
  const item = edits.items.find(
    one => rewritesPage(one) && !known.get(one.pageIndex)?.includes(one),
  );
  return item && { reader, known, pageIndex: item.pageIndex };
}

async function tryAll(): Promise<boolean> {
  let isWhole = true;
  for (let next = untried(); next; next = untried()) {
    const { reader, known, pageIndex } = next;
    const items = changedOn(pageIndex);
    const obstacle = await obstacleTo(reader, items);
    if (!obstacle) known.set(pageIndex, items);
    else if (state.reader === reader) {
      takeBack(items, known.get(pageIndex) ?? []);
      tellTakenBack(pageIndex, obstacle);
      isWhole = false;
    }
  }
  return isWhole;
}

/** A host that cannot answer now says it at the save. */
async function obstacleTo(reader: Reader, items: readonly Item[]): Promise<PdfObstacle | null> {
  const { path, edits } = state;
  const { textEdits, imageEdits } = await requestOf({ ...edits, items }, reader, async () => []);
  const asked = tavri.document.tryEdits({ path: path ?? "", textEdits, imageEdits });
  return asked.catch(() => null);
}

/** As if the refused among these items had never been changed: no undo brings them back. */
function takeBack(items: readonly Item[], accepted: readonly Item[]): void {
  const refused = new Set(items.filter(item => !accepted.includes(item)));
  const before = (item: Item) => accepted.find(({ id }) => id === item.id) ?? [];
  const without = (edits: Edits): Edits =>
    edits.items.some(item => refused.has(item))
      ? { ...edits, items: edits.items.flatMap(item => (refused.has(item) ? before(item) : item)) }
      : edits;
  const { past, edits, future, selected } = state;
  const [now, ...undone] = [edits, ...future.toReversed()].map(without).filter(isStep);
  const done = [...past.map(without), now as Edits].filter(isStep);
  set({
    edits: now as Edits,
    past: done.slice(0, -1),
    future: undone.reverse(),
    selected: selected && refused.has(selected) ? undefined : selected,
  });
}

/** Whether something differs from the state before it. */
function isStep(edits: Edits, index: number, all: readonly Edits[]): boolean {
  const before = all[index - 1];
  if (!before) return true;
  const { items, ...others } = edits;
  return (
    items.length !== before.items.length ||
    items.some((item, place) => item !== before.items[place]) ||
    Object.entries(others).some(([key, value]) => value !== before[key as keyof Edits])
  );
}

export function tellTakenBack(pageIndex: number, obstacle: PdfObstacle): void {
  const page = state.edits.order.indexOf(pageIndex) + 1;
  notices.problem(filled(texts.takenBack, page, reasonOf(obstacle)));
}
