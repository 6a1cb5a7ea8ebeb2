import { collab, sendableSteps } from "prosemirror-collab";
import type { Node } from "prosemirror-model";
import { TextSelection } from "prosemirror-state";
import type { Transform } from "prosemirror-transform";
import type { RoomCommit } from "../../../../bridge/records/cowork-room.ts";
import { attempt } from "../../../../main/common/attempt.ts";
import { recordOf } from "../../../../main/common/loose-values.ts";
import { referencesIn } from "../../../../main/common/xml/references.ts";
import type { RoomStart, SharedWork } from "../../common/cowork/index.ts";
import { filled, notices, worded } from "../../common/index.ts";
import type { DocumentFile } from "../file/document-file.ts";
import { pathOf } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { leaveOutLostParts } from "../saving/lost-parts.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { agreedSteps, agreedText } from "./agreed.ts";
import { bringing } from "./brought.ts";
import {
  type Agreed,
  keepsWords,
  knownBefore,
  losesWords,
  OWN,
  takesAlong,
  taking,
} from "./by-letters.ts";
import { placesIn, readAlike, readingOf, saysMore } from "./changes.ts";
import { commonText, type Known, MOST_STATES } from "./common-text.ts";
import { tellOfDoubled } from "./doubled.ts";
import { earlierTexts } from "./earlier.ts";
import { takeLooksOfBoth } from "./looks-of-both.ts";
import { merged } from "./merging.ts";
import { stepsTo } from "./steps.ts";

/** What the page last had in common with its room. */
const lastShared = new WeakMap<DocumentFile, NonNullable<Known["last"]>>();

/** A document for one visit to its room. Only the text travels: each member saves it into its own copy of the file. */
export function sharedDocument(file: DocumentFile): SharedWork {
  const { editor } = file;
  const { view } = editor;
  let confirmed = editor.doc;
  let hasBegun = false;
  /** The meeting's own mark, and the readings of what files have held on the way to `confirmed`. */
  let past: readonly string[] = [];
  /** The room has not taken what a merge has changed. Whatever comes meanwhile is merged too: by blocks, not by letters. */
  let isMeeting = false;

  /**
   * Whoever was here on this visit and whose last text the room still has is only told what came since. Otherwise the two
   * texts are merged by whole blocks. Without a text that both have known nothing is deleted; but when nobody else is there,
   * the room's text is in a saved file and hers is the newest one, her file wins: it has gone on since they left, or an
   * earlier version was put back.
   *
   * A base that nobody can read gives way to the text of whoever comes in first. What the merge has changed goes to the room
   * like anything that she types, and an undo does not take it back.
   */
  async function begin(start: RoomStart): Promise<"anew" | "unreadable" | "joined" | undefined> {
    const own = editor.doc;
    const read = attempt(() => ({ states: statesOf(start, own), told: pastIn(start) }));
    if (!read) {
      if (start.isFirst)
        await begin({ ...start, base: null, baseTai: start.version, log: [], isAnew: true });
      return "unreadable";
    }
    const { states, told } = read;
    const shared = states.at(-1) ?? own;
    const left = hasBegun ? states.findIndex(state => state.eq(confirmed)) : -1;
    if (left >= 0) {
      await receive(start.log.slice(left), start.cid, true);
      return undefined;
    }
    const hasAll = readAlike(shared, own) || canSave(shared, editor.source);
    if (!hasAll && !(start.isFirst && (await start.isNewest())))
      throw worded(texts.reopenBeforeJoining);
    const earlier = await earlierTexts(file);
    const { common, past: known } = await commonText(
      { own, earlier, file, last: lastShared.get(file) },
      { states, files: start.files, past: told },
    );
    const isPutBack = start.isReplaced && (common === own || common === file.states.at(-1));
    // What took the place of the room's text is no step on the way there.
    const ancestor = isPutBack ? undefined : common;
    const isLatest =
      !ancestor && start.isFirst && start.isSaved && (start.isReplaced || (await start.isNewest()));
    const { doc: wanted, doubled } = isLatest
      ? { doc: own, doubled: [] }
      : merged(ancestor, shared, own);
    const text = stepsTo(await bringing(wanted, shared, editor.source), shared);
    // No file has it, and nobody else would ever come in.
    if (!hasAll) leaveOutLostParts(text, editor.source);
    // Typing goes on meanwhile.
    if (editor.doc !== own) return begin(start);
    past = known;
    hasBegun = true;
    const wasSaved = !file.isDirty();
    goOnWith(shared, text, start.version);
    if (wasSaved && readAlike(own, shared)) tavri.cowork.noteCommon();
    if (wasSaved && readAlike(own, editor.doc) && !bringsParts(editor.doc)) file.takeAsSaved();
    if (doubled.length > 0) tellOfDoubled(editor, doubled);
    if (!ancestor && saysMore(shared, editor.doc)) return "anew";
    // Else the next save of somebody else would seem to write over a file that the room has never heard of.
    return wasSaved && (common !== own || start.base === null) ? "joined" : undefined;
  }

  /** Takes the room's text in the place of the page's own, and makes those steps of hers on it. */
  function goOnWith(shared: Node, text: Transform, version: number): void {
    const own = editor.doc;
    const { anchor, head } = view.state.selection;
    // The plugin of an earlier visit would keep its version.
    editor.restart(own);
    editor.restart(shared, collab({ version, clientID: OWN }));
    agree(shared);
    const { tr } = view.state;
    for (const step of text.steps) tr.step(step);
    const places = placesIn(tr.doc, own);
    const [from, to] = [anchor, head].map(place => tr.doc.resolve(places.map(place)));
    if (from && to) tr.setSelection(TextSelection.between(from, to));
    view.dispatch(tr.setMeta("addToHistory", false));
    isMeeting = text.steps.length > 0;
  }

  async function receive(
    commits: readonly RoomCommit[],
    cid: string,
    isMissed: boolean,
  ): Promise<void> {
    let shared = confirmed;
    const agreed = commits.map(({ steps, cid: author }): Agreed => {
      const text = agreedSteps(shared, steps);
      shared = text.doc;
      return { text, confirms: author === cid ? steps.length : 0 };
    });
    const known = knownBefore(view.state, confirmed, agreed);
    const isApart = isMeeting
      ? agreed.some(({ confirms }) => confirms === 0)
      : isMissed
        ? !keepsWords(view.state, known, agreed)
        : agreed.some(commit => takesAlong(view.state, commit));
    if (isApart) {
      editor.noteCaret();
      const { doc, doubled } = merged(known, shared, editor.doc);
      goOnWith(shared, stepsTo(doc, shared), commits.at(-1)?.v ?? 0);
      if (doubled.length > 0) tellOfDoubled(editor, doubled);
      return;
    }
    isMeeting = false;
    const own = editor.doc;
    for (const commit of agreed) {
      if (!isMissed && commit.confirms === 0 && losesWords(view.state, taking(view.state, commit)))
        await keep(editor.doc);
      editor.noteCaret();
      view.dispatch(taking(view.state, commit));
      agree(commit.text.doc);
    }
    // Her own steps have given whole words the look that these had when she left.
    if (!isMissed || !sendableSteps(view.state)) return;
    const tr = takeLooksOfBoth(view.state.tr, merged(known, shared, own).doc);
    if (tr.docChanged) view.dispatch(tr.setMeta("addToHistory", false));
  }

  function agree(doc: Node): void {
    confirmed = doc;
    lastShared.set(file, { doc, meeting: past[0], after: file.states.length });
  }

  async function keep(doc: Node): Promise<void> {
    const text = filled(texts.copyKept, await file.keepCopy(doc));
    notices.lasting({ kind: "problem", text });
  }

  return {
    begin,
    receive,
    unconfirmed: () => sendableSteps(view.state)?.steps.map(step => step.toJSON()) ?? [],
    async base() {
      // What the room does not have yet is not in its past.
      const own = sendableSteps(view.state) ? [] : file.states.slice(-MOST_STATES);
      const doc = confirmed.toJSON();
      return { ...doc, past: [...new Set([...past, ...(await Promise.all(own.map(readingOf)))])] };
    },
  };
}

/** The room's text after each of its commits, as far back as it tells. */
function statesOf({ base, log }: RoomStart, own: Node): Node[] {
  const states = [base === null ? own : agreedText(base)];
  for (const { steps } of log) states.push(agreedSteps(states.at(-1) ?? own, steps).doc);
  return states;
}

/** Of which texts a base was made, in a field that a document has no use for. Of one that was begun anew that proves nothing. */
function pastIn({ base, baseTai, isAnew }: RoomStart): readonly string[] {
  if (isAnew) return [`anew at ${baseTai}`];
  const { past = [] } = recordOf(base);
  if (!Array.isArray(past) || !past.every(one => typeof one === "string"))
    throw new Error("The past of a room's text is a list of readings.");
  return past.length > 0 ? past : [crypto.randomUUID()];
}

/** Whether a text has pictures or other parts that may be in no file yet. */
function bringsParts(doc: Node): boolean {
  let brings = false;
  doc.descendants(({ attrs }) => {
    brings ||= Boolean(attrs.brings);
  });
  return brings;
}

/** Whether this copy of the file has every picture and other part that a text names and does not bring along. */
function canSave(doc: Node, { context }: Source): boolean {
  let hasAll = true;
  doc.descendants(({ attrs, marks }) => {
    const unlinked = pathOf(marks)
      .filter(({ href }) => !href)
      .map(({ open }) => open);
    const xml: string = [attrs.brings ? "" : attrs.xml, attrs.sectPr, ...unlinked].join("");
    hasAll &&= referencesIn(xml).every(({ id }) => context.rels.has(id));
  });
  return hasAll;
}
