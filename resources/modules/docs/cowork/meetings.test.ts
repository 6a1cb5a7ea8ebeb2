/*
 * Plays meetings over one Word document between several simulated people and checks that their
 * texts, the saved file and the copies put aside come out as expected. Most tests hand a story in
 * short sentences to play, which acts it out on Writer objects. A Writer reads the bytes in the
 * fake drive, holds the document in a Text, wraps that in a real DocumentFile and shares it
 * through sharedDocument. Edits are dispatched on the Text, whose listeners then flush the visit
 * to the room. Some later tests skip play and call begin and receive directly, to fix the order in
 * which edits cross.
 */
import { sendableSteps } from "prosemirror-collab";
import { history, undo } from "prosemirror-history";
import type { Node } from "prosemirror-model";
import {
  AllSelection,
  EditorState,
  type Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from "prosemirror-state";
import { Step } from "prosemirror-transform";
import { SaxesParser } from "saxes";
import { expect, test, vi } from "vitest";
import type { EarlierFile } from "../../../../bridge/records/cowork.ts";
import type { RoomCommit } from "../../../../bridge/records/cowork-room.ts";
import { holdsAllOf } from "../../../../main/common/room-saves.ts";
import { p, pngUrl, say, smallDocx, w } from "../../../../main/docx/testing.ts";
import type { Line } from "../../../../services/line.ts";
import { newRoom, Person, play, savesIn } from "../../common/cowork/testing.ts";
import type { Editor } from "../editing/editor.ts";
import { formatRuns, type Toggle, typeChanges } from "../editing/format.ts";
import { DocumentFile } from "../file/document-file.ts";
import { newId, nodes, rPrOf, schema } from "../model/schema.ts";
import { readSource, type Source } from "../model/source.ts";
import { sharedDocument } from "./shared-document.ts";

/** What Drive holds, and what was put among somebody's documents. */
const files = vi.hoisted(() => {
  // vi.hoisted runs this before the imports are evaluated, so globalThis.tavri is already there
  // when the imported modules load. The object outlives a single test: whoever counts kept copies
  // has to empty that list first.
  const files = {
    drive: new Map<string, Uint8Array>(),
    kept: [] as Uint8Array[],
    earlier: [] as EarlierFile[],
  };
  const answer = { ok: true, passwordIntentPending: false };
  const document = {
    isUntitled: async () => false,
    writeRecovery: async () => ({ ok: true }),
    // The path is the room's name, so a save replaces what the next opens will read for that room.
    async save(path: string, bytes: Uint8Array) {
      files.drive.set(path, bytes);
      return answer;
    },
    // The bytes alone are remembered, in the order of the calls. Tests judge a text put aside by
    // its number and content, and its name plays no part.
    async keepCopy(_path: string, name: string, bytes: Uint8Array) {
      files.kept.push(bytes);
      return { ok: true, path: name };
    },
  };
  // The list is looked up at the time of the call, so the new arrays that opens and opensCopy
  // assign to files.earlier are seen here.
  const cowork = { earlierFiles: async () => files.earlier, noteCommon() {} };
  Object.assign(globalThis, { tavri: { language: async () => "vi", document, cowork } });
  return files;
});

/** An editor without a page. */
class Text {
  readonly source: Source;
  /**
   * These belong to the Text and not to its state, so they go on working after restart has put a
   * new state in the view.
   */
  readonly #listeners: (() => void)[] = [];
  readonly view: { state: EditorState; dispatch(tr: Transaction): void };
  /** Where a key has moved the caret, until the browser tells of it or a change puts it back. */
  moved: number | undefined;

  /**
   * The view has just a state and a dispatch, and opens casts the whole object to Editor. Code
   * under test that needs more of an editor than is defined here would fail at run time, not in
   * the type check.
   */
  constructor(source: Source, doc: Node) {
    this.source = source;
    // The new state is in place before the listeners run, because they flush the visit and must
    // find the change there. A caret move not yet told is dropped first, since its position was
    // reckoned in the old document.
    const dispatch = (tr: Transaction) => {
      this.moved = undefined;
      this.view.state = this.view.state.apply(tr);
      for (const listener of this.#listeners) listener();
    };
    this.view = { state: this.#stateOf(doc), dispatch };
  }
  get doc(): Node {
    return this.view.state.doc;
  }
  /**
   * With a newGroupDelay of 0, edits at least a millisecond apart become undo groups of their own,
   * so one undo does not take back a whole run of earlier writing.
   */
  #stateOf(doc: Node, ...more: Plugin[]): EditorState {
    return EditorState.create({ doc, plugins: [history({ newGroupDelay: 0 }), ...more] });
  }
  /**
   * Makes a fresh state instead of dispatching: the undo history is empty, the selection is back
   * at the start, and the listeners are not called. Plugins given here last only until the next
   * restart.
   */
  restart(doc: Node, ...more: Plugin[]): void {
    this.view.state = this.#stateOf(doc, ...more);
  }
  /**
   * Turns a pending move into a real selection. The position is read before dispatch clears it,
   * and without a pending move nothing is dispatched, so the listeners stay quiet too.
   */
  noteCaret(): void {
    const { tr, doc } = this.view.state;
    if (this.moved) this.view.dispatch(tr.setSelection(TextSelection.create(doc, this.moved)));
  }
  complete(doc: Node): void {
    this.restart(doc);
  }
  subscribe(listener: () => void): void {
    this.#listeners.push(listener);
  }
}

/**
 * One string for all text blocks in document order, such as "một a | hai b | ba"; an empty line
 * leaves nothing between its bars. The void matters: a callback that returned false for a block
 * such as a table would keep descendants from going into it, and its lines would be missing.
 */
const linesOf = (doc: Node) => {
  const lines: string[] = [];
  doc.descendants(node => void (node.isTextblock && lines.push(node.textContent)));
  return lines.join(" | ");
};

/** Objects that need a part of their own in the file. */
const additions = {
  // The word "hay" in the text is what the last test counts in the saved parts, so a comment that
  // was doubled or lost shows in the sum.
  comment: () => ({
    xml: `<w:commentReference w:id="${newId()}"/>`,
    brings: { comment: { text: "hay", author: "Lan", date: "2027-01-05T08:00:00Z" } },
  }),
  note: () => ({
    xml: `<w:footnoteReference w:id="${newId()}"/>`,
    brings: { note: w("footnote", 'id="1"', p(say("hay"))) },
  }),
  picture() {
    // The same id has to stand in r:embed and as the key in pictures, as that is what ties the
    // drawing to its image.
    const id = `rId${newId()}`;
    return {
      xml: `<w:drawing><a:blip r:embed="${id}"/></w:drawing>`,
      brings: { pictures: { [id]: pngUrl } },
    };
  },
};

/**
 * The run is opened in one attribute, while the other closes a paragraph that it never opened.
 * Written out as they are, the two would leave the document's XML badly nested.
 */
const torn = { type: "run", attrs: { open: "<w:r>", rPr: "</w:p><w:rPr>" } };
/**
 * Wraps a piece of a field in a run of its own. The order forgery spreads one instruction over two
 * such pieces, so neither of them holds the whole word.
 */
const part = (xml: string) => ({ type: "marker", attrs: { xml: `<w:r>${xml}</w:r>` } });
/**
 * The test of forged steps looks for this href among the relationship targets of the saved file
 * and must not find it.
 */
const link = {
  id: 1,
  open: '<w:hyperlink r:id="rId9">',
  close: "</w:hyperlink>",
  href: "file:///c:/cmd.exe",
};
/**
 * Each entry holds just what differs from an empty replace step at position 5, which forges fills
 * in. In the test documents that is the end of "một": the paragraph starts at 1, its letters take
 * 2 to 5.
 */
const forgeries = {
  link: {
    slice: {
      content: [{ type: "text", text: "x", marks: [{ type: "within", attrs: { path: [link] } }] }],
    },
  },
  unknown: { slice: { content: [{ type: "film" }] } },
  impossible: { from: 1, to: 1, slice: { content: [{ type: "table" }] } },
  tornLook: { slice: { content: [{ type: "text", text: "x", marks: [torn] }] } },
  tornLine: { stepType: "attr", pos: 1, attr: "pPr", value: "<w:pPr>" },
  tornObject: { slice: { content: [{ type: "object", attrs: { xml: "<w:drawing>" } }] } },
  order: {
    slice: {
      content: [
        part('<w:fldChar w:fldCharType="begin"/>'),
        part("<w:instrText>DDE</w:instrText>"),
        part("<w:instrText>AUTO c:\\\\cmd.exe</w:instrText>"),
        part('<w:fldChar w:fldCharType="end"/>'),
      ],
    },
  },
  stranger: {
    slice: {
      content: [
        {
          type: "object",
          attrs: {
            xml: '<w:pict><v:shape><v:imagedata src="http://stranger/a"/></v:shape></w:pict>',
          },
        },
      ],
    },
  },
  disguised: {
    slice: { content: [{ type: "object", attrs: { xml: '<w:pict xmlns:w="stranger"/>' } }] },
  },
  lost: {
    slice: {
      content: [
        { type: "object", attrs: { xml: '<w:drawing><a:blip r:embed="none"/></w:drawing>' } },
      ],
    },
  },
  foreign: { slice: { content: [{ type: "object", attrs: { xml: "<zz:a/><m:oMath/>" } }] } },
};

/** What somebody's own program gives for the room's text, which in truth is the first. */
const forgedTexts = {
  // A number instead of an object, so there is no document in it to be read.
  nothing: () => 7,
  // The document itself stays true and only its past is unusable.
  noPast: (text: object) => ({ ...text, past: 7 }),
  /** As the file was, and all are said to know that. */
  earlier: (text: object, opened: Node) => ({ ...text, ...opened.toJSON() }),
};

/**
 * One person in a story. The verbs of the stories are methods here or in Person, and the words
 * behind them come as strings, which is why line numbers pass through Number. Lines are counted
 * from 1 over the text blocks of the whole document.
 */
class Writer extends Person {
  #text!: Text;
  #file!: DocumentFile;
  /**
   * The bytes read at the last opens. putBack returns the drive to them, and opensCopy offers them
   * as the earlier file that the copy grew from.
   */
  #opened!: Uint8Array;
  #copy: Uint8Array | undefined;
  #isOld = false;
  /** Steps that only the room gets. */
  #forged: unknown[] = [];

  /**
   * Starts over from what the drive holds now, with a new Text and DocumentFile, so unsaved words
   * of an earlier opening are gone. The listener is added after complete has finished, so nothing
   * dispatched while the file is being completed is flushed. Before a visit exists, edits stay
   * local.
   */
  async opens(): Promise<void> {
    const data = files.drive.get(this.room) as Uint8Array;
    files.earlier = [];
    this.#opened = data;
    const { doc, source } = await readSource(data);
    this.#text = new Text(source, doc);
    const opened = { path: this.room, name: "a.docx", data, hash: "", encrypted: false };
    this.#file = new DocumentFile(this.#text as unknown as Editor, opened);
    await this.#file.complete(doc);
    this.#text.subscribe(() => this.visit?.flush());
  }
  /** The file is on her own computer alone. */
  async savesHere(): Promise<void> {
    // write leaves its result in the drive under the room's path. So the newest file is remembered
    // first and put back afterwards, and the others go on with a drive that has none of her
    // changes.
    const newest = files.drive.get(this.room) as Uint8Array;
    await this.write();
    this.#copy = files.drive.get(this.room);
    files.drive.set(this.room, newest);
  }
  /**
   * The order counts. The copy must lie in the drive while opens reads it; inStep must be made
   * before opens overwrites #opened; the earlier file must be set after opens, which empties that
   * list. At the end the drive has the newest file again.
   */
  async opensCopy(): Promise<void> {
    const newest = files.drive.get(this.room) as Uint8Array;
    files.drive.set(this.room, this.#copy as Uint8Array);
    const inStep = { hash: "hash", data: this.#opened };
    await this.opens();
    files.earlier = [inStep];
    files.drive.set(this.room, newest);
    this.#isOld = true;
  }
  hasNewest(): boolean {
    return !this.#isOld;
  }
  /**
   * The real shared document, with two methods wrapped so that steps her own editor refused can
   * still reach the room.
   */
  work() {
    const work = sharedDocument(this.#file);
    return {
      ...work,
      // Forged steps go in front of the genuine ones. The editor never applied them, so they are
      // not among what the inner work reports.
      unconfirmed: () => [...this.#forged, ...work.unconfirmed()],
      receive: (commits: readonly RoomCommit[], cid: string, isMissed: boolean) => {
        // A commit with her own cid means that her steps have come back from the room. Without
        // this clearing the forged ones would be offered again at each call.
        if (commits.some(commit => commit.cid === cid)) this.#forged = [];
        return work.receive(commits, cid, isMissed);
      },
    };
  }
  write() {
    return this.#file.write({ to: "same" });
  }
  /**
   * Only the drive changes; the document open in the editor keeps its words.
   */
  putBack() {
    files.drive.set(this.room, this.#opened);
  }
  get hasUnsaved() {
    return this.#file.isDirty();
  }
  /**
   * Gives undefined as long as some step of hers is unconfirmed, forged or genuine, so a text
   * counts only once the room has it. sendableSteps is null when nothing waits.
   */
  get text() {
    const isWaiting = this.#forged.length > 0 || sendableSteps(this.#text.view.state);
    return isWaiting ? undefined : linesOf(this.#text.doc);
  }
  get doc() {
    return this.#text.doc;
  }
  /** At the end of a line, by default the first. */
  writes(word: string, line = "1"): void {
    const { tr, doc } = this.#text.view.state;
    // left is 1 just at the wanted text block and sinks below that afterwards, so one block at
    // most matches. For the first line "một", at position 1 with size 5, end becomes 1 + 5 - 1 =
    // 5, right behind the last letter.
    let [end, left] = [0, Number(line)];
    doc.descendants((node, pos) => {
      if (node.isTextblock && left-- === 1) end = pos + node.nodeSize - 1;
    });
    tr.insertText(` ${word}`, end);
    // insertText at a given position merely maps the selection, so the caret is set by hand behind
    // the new word, where types goes on. For "a" at 5 that is 5 + 1 + 1 = 7, the first 1 being the
    // letter and the other the space.
    this.#text.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, end + word.length + 1)));
  }
  /** The first line. */
  formats(toggle: Toggle): void {
    const { tr, doc } = this.#text.view.state;
    // Text of the first line starts at 2, behind the openings of the outer node and the paragraph.
    // The paragraph begins at 1, so its size is also the position where its content ends: 2 to 5
    // for "một".
    const range = { from: 2, to: doc.firstChild?.firstChild?.nodeSize ?? 2 };
    this.#text.view.dispatch(formatRuns(tr, typeChanges({ [toggle]: true }), range));
  }
  /** Behind the first line. */
  adds(what: keyof typeof additions): void {
    const { tr, doc } = this.#text.view.state;
    // The paragraph's size serves as a position for the same reason as in formats: it begins at 1,
    // so its content ends there.
    const end = doc.firstChild?.firstChild?.nodeSize ?? 0;
    this.#text.view.dispatch(tr.insert(end, nodes.object.create(additions[what]())));
  }
  deletes(line: string): void {
    const { tr, doc } = this.#text.view.state;
    let left = Number(line);
    doc.descendants((node, pos) => {
      if (node.isTextblock && left-- === 1) tr.delete(pos, pos + node.nodeSize);
    });
    this.#text.view.dispatch(tr);
  }
  /** Selects a line, and types another word letter by letter; without one only the line's letters go, one by one. */
  retypes(line: string, word = ""): void {
    const { doc } = this.#text.view.state;
    // start is the position before the first letter, size the length of the line's content. Both
    // are taken once from the old document, and the loops below reckon with them while the text
    // changes.
    let [left, start, size] = [Number(line), 0, 0];
    doc.descendants((node, pos) => {
      if (node.isTextblock && left-- === 1) [start, size] = [pos + 1, node.content.size];
    });
    // Reads the state anew for each letter, so each is a transaction of its own and can be sent
    // and merged apart from the others.
    const type = (letter: string, from: number, to = from) =>
      this.#text.view.dispatch(this.#text.view.state.tr.insertText(letter, from, to));
    // Goes backwards so that the positions still to come stay valid: a "hai" that starts at 7
    // loses 9 to 10, then 8 to 9, then 7 to 8. The emptied line remains.
    if (!word) for (let end = start + size; end > start; end--) type("", end - 1, end);
    // The first letter replaces the whole old line and the others are inserted behind it. For "tư"
    // over that "hai", "t" takes the place of 7 to 10 and "ư" comes in at 8.
    [...word].forEach((letter, at) => {
      type(letter, start + at, at === 0 ? start + size : start + at);
    });
  }
  /** Selects all, and presses a key that leads to the end of it. */
  moves(): void {
    // The move is noted after the dispatch, which would otherwise clear it. Until noteCaret is
    // called the state still has everything selected, and a letter typed then would replace the
    // whole document.
    const { tr, doc } = this.#text.view.state;
    this.#text.view.dispatch(tr.setSelection(new AllSelection(doc)));
    this.#text.moved = Selection.atEnd(doc).from;
  }
  /** Where the caret is. */
  types(text: string): void {
    // Must come first: insertText without a position replaces the state's selection, which may be
    // out of date. The state is then read again, because noteCaret may have put a new one in
    // place.
    this.#text.noteCaret();
    this.#text.view.dispatch(this.#text.view.state.tr.insertText(text));
  }
  /** A step that no editor makes; this person's own takes it too, if it can. */
  forges(what: keyof typeof forgeries): void {
    const step = { stepType: "replace", from: 5, to: 5, ...forgeries[what] };
    // Step.fromJSON throws for content the schema does not know, and tr.step for a step that does
    // not fit the document. A step that passes both goes out like any edit, through the listeners.
    try {
      this.#text.view.dispatch(this.#text.view.state.tr.step(Step.fromJSON(schema, step)));
    } catch {
      // The raw JSON is kept for unconfirmed to hand out. No transaction was dispatched, so no
      // listener has run and the flush has to be started here.
      this.#forged = [step];
      void this.visit?.flush();
    }
  }
  async gives(what: keyof typeof forgedTexts): Promise<void> {
    // The file is read as it now lies in the drive, which for the forgery "earlier" is a text
    // without the words that the meeting has added since.
    const { doc } = await readSource(files.drive.get(this.room) as Uint8Array);
    await this.replaceBase(base => forgedTexts[what](base as object, doc));
  }
  undoes(): void {
    // undo calls the callback only if there is something to take back, and its transaction takes
    // the same way to the listeners as an edit.
    undo(this.#text.view.state, tr => this.#text.view.dispatch(tr));
  }
}

/** What becomes of the three lines "một", "hai" and "ba". Whatever else was written has to be in a text put aside. */
const stories: [what: string, story: string, text: string, aside?: string][] = [
  [
    "two write at once",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. minh writes b 2.",
    "một a | hai b | ba",
  ],
  [
    "somebody comes late to a long meeting, with words of her own",
    "minh opens. minh joins. minh deletes 2. minh writes b. minh writes c. minh writes d. minh writes e. lan opens. lan writes a 3. lan joins.",
    "một b c d e | ba a",
  ],
  [
    "a guest comes while the only member is away with unsaved words",
    "lan opens. lan writes a. lan joins. lan writes c. lan drops. lan writes d 3. minh opens. minh joins. minh writes b 2. lan returns. minh saves.",
    "một a c | hai b | ba d",
  ],
  [
    "the last member has left unsaved words",
    "lan opens. lan joins. lan writes a. lan leaves. minh opens. minh writes b 2. minh saves. minh leaves. an opens. an joins.",
    "một a | hai b | ba",
  ],
  [
    "somebody has written and saved alone before joining the others",
    "minh opens. minh joins. minh writes b 2. lan opens. lan writes a. lan saves. lan writes c 3. lan joins. minh saves.",
    "một a | hai b | ba c",
  ],
  [
    "a guest knows the file from a save that came before the meeting",
    "lan opens. lan writes a. lan saves. minh opens. minh joins. lan writes c 3. lan joins.",
    "một a | hai | ba c",
  ],
  [
    "somebody goes on alone and comes back",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan leaves. lan writes c. lan joins.",
    "một a c | hai | ba",
  ],
  [
    "the file has gone on since a meeting that was saved",
    "lan opens. lan joins. lan writes a. lan saves. lan leaves. lan deletes 2. lan saves. minh opens. minh joins. lan joins.",
    "một a | ba",
  ],
  [
    "a line is deleted in which somebody writes who is away",
    "lan opens. lan joins. minh opens. minh joins. lan drops. lan writes a 2. minh deletes 2. lan returns.",
    "một | hai a | ba",
  ],
  [
    "a line is erased letter by letter in which somebody writes who is away",
    "lan opens. lan joins. minh opens. minh joins. lan drops. lan writes a 2. minh retypes 2. lan returns.",
    "một |  | hai a | ba",
  ],
  [
    "somebody who is away deletes a line in which another one writes",
    "lan opens. lan joins. minh opens. minh joins. lan drops. lan deletes 2. minh writes a 2. lan returns.",
    "một | hai a | ba",
  ],
  [
    "two write a line anew while one is away",
    "lan opens. lan joins. minh opens. minh joins. lan drops. lan retypes 2 tư. minh retypes 2 năm. lan returns. lan writes a 4.",
    "một | năm | tư | ba a",
  ],
  [
    "undo takes back only one's own words, also after a return",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan drops. lan writes c 3. minh writes b 2. lan returns. lan undoes.",
    "một a | hai b | ba",
  ],
  [
    "one has a slow line, and the other is refused for a while",
    "lan opens. lan slows. lan joins. minh opens. minh joins. minh fails. lan writes a. minh writes b 2. lan writes c. minh returns. minh writes d 3.",
    "một a c | hai b | ba d",
  ],
  [
    "the caret stays where it was, whatever the room has meanwhile",
    "minh opens. minh joins. minh writes b. lan opens. lan writes a 2. lan types c. lan joins. lan types d. lan drops. lan types e. minh writes f. lan returns. lan types g.",
    "một b f | hai acdeg | ba",
  ],
  [
    "somebody writes just when another has moved the caret away from all that was selected",
    "lan opens. lan joins. minh opens. minh joins. lan moves. minh writes b 2. lan types c.",
    "một | hai b | bac",
  ],
  [
    "the line breaks before the first words are confirmed",
    "lan opens. lan joins. lan loses a. lan writes c. minh opens. minh joins. minh writes b 2. lan returns.",
    "một a c | hai b | ba",
  ],
  [
    "somebody is away while the others write for long, and leave",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan drops. lan writes c. minh writes b 2. minh writes d 2. minh writes e 2. minh leaves. lan returns.",
    "một a c | hai b d e | ba",
  ],
  [
    "somebody goes on alone after a meeting and saves, before a guest opens the file",
    "lan opens. lan joins. lan writes a. lan leaves. lan writes c. lan saves. minh opens. minh joins. lan writes d. lan joins.",
    "một a c d | hai | ba",
  ],
  [
    "an earlier version is put back after a meeting",
    "lan opens. lan joins. lan writes a. lan saves. lan leaves. lan restores. minh opens. minh writes b. minh joins. lan opens. lan joins.",
    "một b | hai | ba",
  ],
  [
    "two of three are away at once",
    "lan opens. lan joins. minh opens. minh joins. an opens. an joins. lan drops. minh drops. lan writes a. minh writes b 2. an writes c 3. minh returns. lan returns.",
    "một a | hai b | ba c",
  ],
  [
    "a guest has written for a day without the others, who have gone on and left",
    "lan opens. lan joins. lan writes a. lan saves. lan leaves. minh opens. minh writes b 2. minh savesHere. lan opens. lan joins. lan writes c. lan saves. lan leaves. minh opensCopy. minh joins. lan opens. lan joins.",
    "một a c | hai b | ba",
  ],
  [
    "a guest has changed for a day what the others have changed, deleted and left alone",
    "lan opens. lan joins. lan writes a. lan saves. lan leaves. minh opens. minh writes b. minh writes d 2. minh savesHere. lan opens. lan joins. lan writes c. lan deletes 3. lan saves. lan leaves. minh opensCopy. minh joins. minh saves. lan opens. lan joins.",
    "một a c | một a b | hai d",
  ],
  ...Object.keys(forgedTexts).map((what): [string, string, string] => [
    `a program of a guest's own gives another text for the room's (${what}) while the owner has unsaved words`,
    `lan opens. lan joins. lan writes a. lan leaves. lan writes c 2. minh gives ${what}. lan joins. lan writes d 3. an opens. an joins. an writes e.`,
    "một a e | hai c | ba d",
  ]),
  [
    "a program of a guest's own writes an object that no file has, and all leave",
    "lan opens. lan joins. minh opens. minh joins. minh forges lost. lan writes a. lan leaves. minh leaves. an opens. an joins. lan opens. lan joins. lan writes c 2.",
    "một a | hai c | ba",
  ],
  [
    "the one who comes in first cannot read the room's text, and somebody else returns who has it",
    "an opens. an joins. an writes b. an drops. minh gives nothing. lan opens. lan writes a 2. lan joins. an returns. an writes e 3.",
    "một b | hai a | ba e",
  ],
];

test.each(stories)("%s", async (_, story, text, ...aside) => {
  const room = newRoom();
  files.drive.set(room, await smallDocx(p(say("một")) + p(say("hai")) + p(say("ba"))));
  // Left over from the story before, these would be counted as put aside in this one.
  files.kept = [];
  const ends = await play(story, (_, line) => new Writer(room, line));
  // One expected text for everybody: the story fails if a single person ends with another.
  expect(ends).toEqual(ends.map(() => text));
  const kept = files.kept.map(async bytes => linesOf((await readSource(bytes)).doc));
  // A story without a fourth entry gives an empty aside, so it also claims that no text was put
  // aside.
  expect(await Promise.all(kept)).toEqual(aside);
});

test.each([
  ["lan drops. lan writes a. minh formats bold.", "một a", ["b"]],
  ["lan drops. lan formats bold. minh writes a.", "một a", ["b"]],
  ["lan drops. lan formats bold. minh formats italic.", "một", ["b", "i"]],
])(
  "a line that two have changed while one is away looks as both have made it: %s",
  async (story, text, look) => {
    const room = newRoom();
    files.drive.set(room, await smallDocx(p(say("một")) + p(say("hai"))));
    // play gives back just the ends, so the Writers are collected as they are made. push returns
    // the new length, and one less is the index of the Writer just added.
    const people: Writer[] = [];
    // A look comes unseen: the last words come behind it.
    await play(
      `lan opens. lan joins. minh opens. minh joins. ${story} lan returns. lan writes b 2.`,
      (_, line) => people[people.push(new Writer(room, line)) - 1] as Writer,
    );
    for (const { doc } of people) {
      const words = doc.firstChild?.firstChild?.children ?? [];
      // Pairs each stretch of the first line with the bold and italic tags in its run properties.
      // Neighbouring text with different marks stays in separate nodes.
      const looks = words.map(({ text, marks }) => [
        text,
        rPrOf(marks).match(/(?<=<w:)[bi](?=\/>)/g),
      ]);
      // A single pair means that the look covers the whole line. Had only "một" become bold, there
      // would be two entries, one for it and one for " a".
      expect(looks).toEqual([[text, look]]);
    }
  },
);

test.each([
  ["unknown", "một a"],
  ["link", "mộtx a"],
  ["impossible", "một a"],
  ["tornLook", "mộtx a"],
  ["tornLine", "một a"],
  ["tornObject", "một a"],
  ["order", "một a"],
  ["stranger", "một a"],
  ["disguised", "một a"],
  ["foreign", "một a"],
])("a forged step (%s) parts no texts and does no harm to a file", async (what, line) => {
  const room = newRoom();
  files.drive.set(room, await smallDocx(p(say("một")) + p(say("hai"))));
  const people: Writer[] = [];
  // The forged step comes before the honest edits, and "an" enters only after it. So the test
  // covers those who were there, a newcomer who gets the room's text, and the file that is saved
  // at the end.
  const story = `lan opens. lan joins. minh opens. minh joins. minh forges ${what}. lan writes a. minh writes b 2. an opens. an joins. lan saves.`;
  const ends = await play(
    story,
    (_, line) => people[people.push(new Writer(room, line)) - 1] as Writer,
  );
  expect(ends).toEqual(ends.map(() => `${line} | hai b`));
  // linesOf sees nothing but letters. The JSON also compares marks, attributes and objects, where
  // a forged step could leave two documents different although they read alike.
  const [first, ...others] = people.map(({ doc }) => doc.toJSON());
  for (const other of others) expect(other).toEqual(first);
  const { source } = await readSource(files.drive.get(room) as Uint8Array);
  const { documentXml, context } = source;
  // The parser throws on tags that do not close in order and, with xmlns on, on prefixes that were
  // never declared, such as the zz of the foreign object.
  expect(() => new SaxesParser({ xmlns: true }).write(documentXml).close()).not.toThrow();
  expect(documentXml).not.toMatch(/DDE|AUTO|stranger/);
  expect(Array.from(context.rels.values(), ({ target }) => target)).not.toContain(link.href);
});

test.each([
  ["has the words of the one before", "", true],
  ["has begun without them", "minh writes c. minh saves.", false],
])("what is saved in a meeting that %s", async (_, meanwhile, hasAll) => {
  const room = newRoom();
  files.drive.set(room, await smallDocx(p(say("một"))));
  // In the second case minh has the file open but never joins. His save puts "c" in the drive
  // without the room's words, and that has to turn the answer of holdsAllOf to false.
  const story = `lan opens. lan joins. minh opens. ${meanwhile} lan writes a. lan keeps. lan leaves. an opens. an joins. an saves. an writes b.`;
  await play(story, (_, line) => new Writer(room, line));
  const saves = await savesIn(room);
  expect(saves.files.at(-1)?.saved).toBe("hash");
  expect(holdsAllOf(saves, "hash", "waiting")).toBe(hasAll);
});

/** Somebody with a document of some lines, whose edits are on their way when those of somebody else come. */
async function meetingOn(...lines: string[]) {
  // Sets up one Writer without play, so a test decides itself what happens between begin and
  // receive. Nobody joins here: what minh writes stays unconfirmed, as if still on its way.
  const room = newRoom();
  files.drive.set(room, await smallDocx(lines.map(line => p(say(line))).join("")));
  files.kept = [];
  const minh = new Writer(room, {} as Line);
  await minh.opens();
  const work = minh.work();
  const others = { isFirst: false, isSaved: true, isReplaced: false, isAnew: false };
  // The room stands at version 1 with an empty log, so the commit that receive brings as version 2
  // follows directly. Its cid is "lan", which marks it as somebody else's and not as a
  // confirmation.
  const start = { baseTai: 0, log: [], version: 1, cid: "minh", files: [], ...others };
  return {
    minh,
    begin: (base: unknown) => work.begin({ ...start, base, isNewest: async () => false }),
    receive: (step: object) =>
      work.receive(
        [{ v: 2, cid: "lan", steps: [{ stepType: "replace", ...step }] }],
        "minh",
        false,
      ),
  };
}

test("what comes while a day's work is on its way into the room is merged with it by lines too", async () => {
  const { minh, begin, receive } = await meetingOn("một");
  // Taken before the edit, so that "b" counts as work the room does not know when begin compares
  // the two.
  const base = minh.doc.toJSON();
  minh.writes("b");
  await begin(base);
  await receive({ from: 5, to: 5, slice: { content: [{ type: "text", text: " a" }] } });
  // Both have changed the same line since the base, so it is kept twice, the room's version first,
  // and not mixed into "một a b".
  expect(linesOf(minh.doc)).toBe("một a | một b");
});

test.each<[string, (minh: Writer) => void]>([
  ["deletes it", minh => minh.deletes("1")],
  ["erases its letters", minh => minh.retypes("1")],
])("what is written in a line stays when somebody %s who has not seen it yet", async (_, edit) => {
  const { minh, begin, receive } = await meetingOn("một", "hai");
  // Here the room's text equals her own, so begin has nothing to merge. The edit that follows is
  // the only thing on its way.
  await begin(minh.doc.toJSON());
  edit(minh);
  await receive({ from: 4, to: 4, slice: { content: [{ type: "text", text: " a " }] } });
  // The words arrive at 4, in the middle of "một", in a line that she has already removed or
  // emptied. Only their survival is checked, not the place where they end up.
  expect(linesOf(minh.doc)).toContain(" a ");
});

test.each<[string, (minh: Writer) => void, number]>([
  ["has written in what another one deletes", minh => minh.writes("b"), 1],
  ["has deleted it too", minh => minh.retypes("1"), 0],
])("a text is put aside for somebody who just %s", async (_, edit, copies) => {
  const { minh, begin, receive } = await meetingOn("một", "hai", "ba");
  await begin(minh.doc.toJSON());
  edit(minh);
  // Positions 1 to 11 are the first two lines, "một" from 1 to 6 and "hai" from 6 to 11. With "b"
  // written in the first, that deletion takes words of hers and one copy is kept; if she had
  // emptied the line herself, there is nothing of hers to keep.
  await receive({ from: 1, to: 11 });
  expect(files.kept).toHaveLength(copies);
});

test.each([
  ["", 1],
  ["lan opens. lan joins. lan writes a. lan saves. lan leaves. ", 3],
])(
  "a room hears of a file that was saved without it, so that nobody seems to write over that: after “%s”",
  async (before, saved) => {
    const room = newRoom();
    files.drive.set(room, await smallDocx(p(say("một"))));
    // minh saves before he joins, so the room can learn of that file only through his joining.
    const story = `${before}minh opens. minh writes b. minh saves. minh joins.`;
    await play(story, (_, line) => new Writer(room, line));
    expect((await savesIn(room)).files).toHaveLength(saved);
  },
);

test("whoever joins with the text that the others have has nothing to save", async () => {
  const room = newRoom();
  files.drive.set(room, await smallDocx(p(say("một"))));
  const people: Writer[] = [];
  // minh brings the text into the room, and lan joins with the same one from her own editing. The
  // comment is there because an object with a part of its own must not make equal documents look
  // different.
  const story =
    "lan opens. lan writes a. lan adds comment. lan saves. minh opens. minh joins. lan joins.";
  await play(story, (_, line) => people[people.push(new Writer(room, line)) - 1] as Writer);
  expect(people.map(({ hasUnsaved }) => hasUnsaved)).toEqual([false, false]);
});

test.each(
  Object.keys(additions).flatMap(what => [
    [what, "while its author is away", `lan drops. lan adds ${what}. lan returns.`],
    [
      what,
      "and saved at home",
      `an opens. an adds ${what}. an savesHere. an opensCopy. an joins. an leaves.`,
    ],
  ]),
)(
  "a %s that is made %s is once in the file, whoever saves, and newcomers have it too",
  async (_, _where, making) => {
    const room = newRoom();
    files.drive.set(room, await smallDocx(p(say("một"))));
    // Three people save one after another, and the file is judged after the last. An object that
    // one of them failed to carry over would be missing, and one merged twice would be doubled.
    const story = `lan opens. lan joins. minh opens. minh joins. ${making} minh saves. lan saves. an opens. an joins. an writes a. an saves.`;
    await play(story, (_, line) => new Writer(room, line));
    const { source } = await readSource(files.drive.get(room) as Uint8Array);
    const zip = source.context.zip;
    // In the comment and note parts the word "hay" is counted, as the pieces of a split less one.
    // Other parts count 1 if they are a picture stored under media/rId, and 0 otherwise.
    const found = await Promise.all(
      zip.paths.map(async path =>
        /(comments|notes)\.xml$/.test(path)
          ? ((await zip.text(path)) ?? "").split("hay").length - 1
          : Number(/media\/rId/.test(path)),
      ),
    );
    // A case adds one kind of object, so the sum over all parts has to be 1: 0 means it was lost,
    // 2 that it was written twice.
    expect(found.reduce((sum, count) => sum + count)).toBe(1);
  },
);
