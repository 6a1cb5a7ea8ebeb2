/** A deck with an element of each kind, for tests that make any changes. */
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
  run,
  shape,
  table,
} from "./edited-deck.ts";
import { slideXml } from "./small-deck.ts";

/**
 * Works in two steps: `deckOf` lays out two slides as raw XML, then ops add the rest through
 * `edited`, which throws when one fails, so a deck lacking some of its content is not returned.
 */
export function mixedDeck(): OpenedDeck {
  const linked = run("link", `<a:rPr b="1" sz="2000"><a:hlinkClick r:id="rId3"/></a:rPr>`);
  const field = `<a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:t>1</a:t></a:fld>`;
  // The second paragraph has no runs; it is there for an empty line and as paragraph 1 of the
  // animations below.
  const text = `<a:p><a:pPr algn="r"/>${linked}<a:br/>${field}</a:p><a:p><a:endParaRPr sz="900"/></a:p>`;
  // Numbers must stay unique on the slide, because the connector is glued to 2 and to 5, which is
  // inside group 4, and the animations name `e_2` to `e_4`.
  const elements = [
    shape(2, { text, look: `<a:ln w="1"><a:noFill/><a:tailEnd type="arrow"/></a:ln>` }),
    picture(3),
    group(4, shape(5) + picture(6) + group(7, shape(8, { text: "" }))),
    connector(9, `<a:stCxn id="2" idx="1"/><a:endCxn id="5" idx="1"/>`),
    table(10, ["abc", "def"]),
    alternatives(shape(11)),
    oldObject.xml(12),
  ];
  // Pass `IMAGE_REL` itself, not an equal copy: `deckOf` looks for it by identity before writing
  // the picture.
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
