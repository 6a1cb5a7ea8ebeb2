import { collab, receiveTransaction, sendableSteps } from "prosemirror-collab";
import type { Node } from "prosemirror-model";
import { Step } from "prosemirror-transform";
import type { RoomStart, SharedWork } from "../../common/cowork/index.ts";
import { worded } from "../../common/index.ts";
import type { DocumentFile } from "../file/document-file.ts";
import { pathOf, schema } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { texts } from "../texts.ts";

/** The plugin only needs to know its own steps from those of the others. */
const [OWN, OTHER] = ["own", "other"];

const stepsOf = (json: readonly unknown[]) => json.map(step => Step.fromJSON(schema, step));

function after(doc: Node, steps: readonly Step[]): Node {
  return steps.reduce((before, step) => {
    const { doc: next, failed } = step.apply(before);
    if (!next) throw new Error(failed ?? "");
    return next;
  }, doc);
}

/** A document for one visit to its room. Only the text travels: each member saves it into its own copy of the file. */
export function sharedDocument(file: DocumentFile): SharedWork {
  const { editor } = file;
  const { view } = editor;
  let confirmed = editor.doc;

  function begin({ base, log, version, isFirst }: RoomStart): void {
    const own = editor.doc;
    confirmed =
      base === null
        ? own
        : after(schema.nodeFromJSON(base), stepsOf(log.flatMap(({ steps }) => steps)));
    confirmed.check();
    const differs = !confirmed.eq(own);
    if (differs && !isFirst && file.isDirty()) throw worded(texts.saveBeforeJoining);
    if (differs && !isFirst && !canSave(confirmed, editor.source))
      throw worded(texts.reopenBeforeJoining);
    // The plugin of an earlier visit would keep its version.
    editor.restart(own);
    editor.restart(confirmed, collab({ version, clientID: OWN }));
    // What an empty room holds is left from an earlier meeting: the file has gone on since.
    if (differs && isFirst)
      view.dispatch(
        view.state.tr
          .replaceWith(0, confirmed.content.size, own.content)
          .setMeta("addToHistory", false),
      );
  }

  return {
    begin,
    receive(commit, isOwn) {
      const steps = stepsOf(commit.steps);
      confirmed = after(confirmed, steps);
      view.dispatch(
        receiveTransaction(
          view.state,
          steps,
          steps.map(() => (isOwn ? OWN : OTHER)),
          { mapSelectionBackward: true },
        ),
      );
    },
    unconfirmed: () => sendableSteps(view.state)?.steps.map(step => step.toJSON()) ?? [],
    base: () => confirmed.toJSON(),
  };
}

/** Whether this copy of the file has every picture and other part that a text names and does not bring along. */
function canSave(doc: Node, { context }: Source): boolean {
  let hasAll = true;
  doc.descendants(({ attrs, marks }) => {
    const unlinked = pathOf(marks)
      .filter(({ href }) => !href)
      .map(({ open }) => open);
    const xml: string = [attrs.brings ? "" : attrs.xml, attrs.sectPr, ...unlinked].join("");
    for (const [, id = ""] of xml.matchAll(/\sr:\w+="([^"]+)"/g)) hasAll &&= context.rels.has(id);
  });
  return hasAll;
}
