import fc from "fast-check";
import { expect, test } from "vitest";
import type { OpenedDeck } from "../reader/index.ts";
import {
  alternatives,
  connector,
  deckOf,
  edited,
  group,
  IMAGE_REL,
  oldObject,
  picture,
  reopened,
  run,
  shape,
  table,
} from "../testing/edited-deck.ts";
import type { Picker } from "../testing/random-fields.ts";
import { OP_MAKERS, randomOp } from "../testing/random-ops.ts";
import { slideXml } from "../testing/small-deck.ts";
import { packageFaults, shownDeck } from "../testing/soundness.ts";
import { restoreDeckSnapshot, takeDeckSnapshot } from "../writers/index.ts";
import { applyOps, type EditOp } from "./index.ts";

function mixedDeck(): OpenedDeck {
  const linked = run("link", `<a:rPr b="1" sz="2000"><a:hlinkClick r:id="rId3"/></a:rPr>`);
  const field = `<a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:t>1</a:t></a:fld>`;
  const text = `<a:p><a:pPr algn="r"/>${linked}<a:br/>${field}</a:p><a:p><a:endParaRPr sz="900"/></a:p>`;
  const elements = [
    shape(2, { text, look: `<a:ln w="1"><a:noFill/><a:tailEnd type="arrow"/></a:ln>` }),
    picture(3),
    group(4, shape(5) + picture(6) + group(7, shape(8, { text: "" }))),
    connector(9, `<a:stCxn id="2" idx="1"/><a:endCxn id="5" idx="1"/>`),
    table(10, ["abc", "def"]),
    alternatives(shape(11)),
    oldObject.xml(12),
  ];
  const deck = deckOf(
    [
      slideXml(elements.join("")),
      IMAGE_REL,
      ...oldObject.rels,
      ["rId3", "hyperlink", "https://example.org/", "External"],
    ],
    [picture(2) + shape(3, { text: "" }) + table(4, ["ab", "cd"]), IMAGE_REL],
  );
  oldObject.addParts(deck);
  const appears = (sourceId: string, paragraph?: number) => {
    const timing = { trigger: "onClick", durationMs: 0, delayMs: 0 };
    return { sourceId, effect: "appear", ...timing, paragraph };
  };
  const chart = { kind: "line", categories: ["a"], series: [{ name: "s", values: [1] }] };
  return edited(
    deck,
    { op: "addChart", ...chart, offset: { x: 0, y: 0, cx: 1000, cy: 1000 } },
    { op: "addSection", atSlideIndex: 1, name: "Second" },
    { op: "addComment", text: "a", author: "An" },
    {
      op: "setAnimations",
      items: [appears("e_2", 0), appears("e_2", 1), appears("e_3"), appears("e_4")],
    },
  );
}

function pickerOf(choices: readonly number[]): Picker {
  let taken = 0;
  return (...values) => values[(choices[taken++ % choices.length] ?? 0) % values.length] as never;
}

const stateOf = ({ deck, archive }: OpenedDeck) => ({
  deck: structuredClone(deck),
  parts: [...archive.entries],
});

/** Passes validation, and fails when it is applied. */
const failsLate: EditOp = { op: "flipElements", target: { slide: 0 }, els: ["nothing"], axis: "h" };

test("any ops leave a sound package that reads back to what the model shows, and can be taken back", async () => {
  const applied = new Set<string>();
  const steps = fc.array(fc.array(fc.noBias(fc.nat(100_000)), { minLength: 40, maxLength: 40 }), {
    maxLength: 12,
    size: "max",
  });
  const property = fc.asyncProperty(steps, async choices => {
    const opened = mixedDeck();
    const [atFirst, snapshot] = [stateOf(opened), takeDeckSnapshot(opened)];
    for (const pick of choices.map(pickerOf)) {
      const op = randomOp(opened, pick);
      const before = stateOf(opened);
      expect(applyOps(opened, { ops: [op, failsLate] }).applied).toBe(false);
      expect(stateOf(opened), `${op.op}, rolled back`).toEqual(before);
      const { failures: [failure] = [] } = applyOps(opened, {
        ops: [op],
        isolation: pick("atomic", "per_op"),
      });
      if (failure) expect(failure.error).toMatch(/^op "/);
      if (failure) expect(stateOf(opened), `${op.op}, failed`).toEqual(before);
      else applied.add(op.op);
    }
    const read = await reopened(opened);
    expect(packageFaults(read.archive)).toEqual([]);
    expect(shownDeck(read)).toMatchObject(shownDeck(opened));
    restoreDeckSnapshot(opened, snapshot);
    expect(stateOf(opened)).toEqual(atFirst);
  });
  await fc.assert(property, { numRuns: 160, seed: 1 });
  expect(Object.keys(OP_MAKERS).filter(name => !applied.has(name))).toEqual([]);
});
