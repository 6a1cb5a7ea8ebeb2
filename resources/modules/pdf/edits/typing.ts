/** The text that is being typed: its words are among the edits as soon as its user goes on. */
import { takingTurns } from "../../../../main/common/turns.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";
import { failed, notices } from "../../common/index.ts";
import { editOf, put, set, state, typedAnew } from "../editor.ts";
import { type Baseline, quadOf } from "../reader/lines.ts";
import { boxInPixels } from "../reader/page.ts";
import { texts } from "../texts.ts";
import { cssFont, type Text, widthOf } from "./items.ts";
import { checked } from "./text.ts";
import { obstacleToText, tellTakenBack } from "./trials.ts";

/** Opening a text and saving wait for each other: what is typed meanwhile would be gone with the text it belongs to. */
export const textInTurn = takingTurns();

const inTurn = takingTurns();

let finishing: Promise<boolean> | undefined;

/** Takes what is being typed among the edits. False when it cannot be: it is told why, and the text stays open. */
export function finishTyping(): Promise<boolean> {
  finishing ??= finish().finally(() => {
    finishing = undefined;
  });
  return finishing;
}

const finish = () =>
  inTurn(async () => {
    const { typing } = state;
    if (!typing) return true;
    set({ isEnding: true });
    const item = await keep(typing);
    const ended = item && { typing: undefined, selected: item.text ? item : undefined };
    set({ isEnding: false, ...ended });
    return item !== undefined;
  });

/** The same for what has been typed until now, while the user types on. */
export const keepTyped = () =>
  inTurn(async () => !state.typing || (await keep(state.typing)) !== undefined);

/** In points: letters are measured in a font like that of the file. */
const TOLERANCE = 2;

/** Whether words that have been typed lie beyond the page, where nobody sees them. */
async function runsOver(item: Text): Promise<boolean> {
  const view = (await state.reader?.page(item.pageIndex))?.view();
  if (!view || !item.text) return false;
  const { old } = item;
  const stretch = old ? old.width / widthOf(old.text, cssFont({ ...item, size: old.size })) : 1;
  const width = Math.max(...item.text.split("\n").map(line => widthOf(line, cssFont(item))));
  const beyond = (line: Baseline, length: number) => {
    const [left, top, right, bottom] = boxInPixels(view, boundsOf(quadOf(line, 0, length)));
    return Math.max(-left, -top, right - view.width, bottom - view.height);
  };
  return beyond(item, stretch * width) > Math.max(TOLERANCE, old ? beyond(old, old.width) : 0);
}

async function keep(typing: Text): Promise<Text | undefined> {
  const typed = typedAnew();
  if (!typed) return editOf(typing) ?? typing;
  try {
    const item = { ...(await checked(typed)), isDeleted: !typed.text };
    const obstacle = await obstacleToText(item);
    if (obstacle) throw obstacle;
    put(item);
    if (await runsOver(item)) notices.note(texts.runsOver);
    return item;
  } catch (reason) {
    refuse(typing, reason);
    return undefined;
  }
}

/** Tells why these words cannot be written. They stay open, and from now on Escape gives them up. */
export function refuse(typing: Text | undefined, reason: unknown): void {
  notices.problem(failed(texts.textNotChanged, reason));
  set({ refused: typing });
}

/** Finds out, while the user begins to type, whether a line of the file can be changed at all. */
export async function tryOpened(line: Text): Promise<void> {
  const obstacle = editOf(line) ? null : await obstacleToText(line);
  const { typing } = state;
  if (!obstacle || typing?.id !== line.id) return;
  if (typedAnew()) return refuse(typing, obstacle);
  set({ typing: undefined });
  tellTakenBack(line.pageIndex, obstacle);
}
