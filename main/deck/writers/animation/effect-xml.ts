/*
 * Writes one timed animation entry as the p:par node of a slide's timing tree. The entry's effect
 * selects a preset for the node's attributes and a recipe, which picks from a set of behaviours
 * made for that entry and puts their XML in order. Node numbers come from a counter that the
 * caller passes in, so the order in which behaviours are called decides their ids. Sizes are in
 * thousandths of a percent, angles in 60,000ths of a degree and times in milliseconds.
 */
import { type Attributes, xmlElement } from "../../../common/xml/patch.ts";
import {
  ANIMATION_PRESETS,
  type AnimationEffect,
  type AnimationEntry,
  DEFAULT_MOTION_PATH,
  lengthOf,
  type TimedEntry,
  TRIGGER_NODE_TYPES,
} from "./entries.ts";

/** Gives the next number for a node of the timing tree. */
export type NodeIds = () => number;

/** A p:par: a node that starts after a delay and plays its children. */
export function parXml(node: Attributes, delay: number | "indefinite", children: string): string {
  const content = startXml(delay) + xmlElement("p:childTnLst", {}, children);
  return `<p:par>${xmlElement("p:cTn", node, content)}</p:par>`;
}

/**
 * With "indefinite" a node has no start time of its own and waits to be set off, as a click step
 * does.
 */
function startXml(delay: number | "indefinite"): string {
  return `<p:stCondLst><p:cond delay="${delay}"/></p:stCondLst>`;
}

/** One effect, with all that it does to its shape. */
export function effectParXml(
  { entry, startMs }: TimedEntry,
  grpId: number,
  nextId: NodeIds,
): string {
  const [presetID, presetClass, presetSubtype] = ANIMATION_PRESETS[entry.effect];
  const nodeType = TRIGGER_NODE_TYPES[entry.trigger];
  // The id is drawn before behavioursOf is called, so an effect's node has a lower number than the
  // nodes inside it.
  const node = {
    id: nextId(),
    presetID,
    presetClass,
    presetSubtype,
    fill: "hold",
    grpId,
    nodeType,
  };
  // The delay written is startMs, counted from the start of the click step, not the entry's own
  // delayMs. After a fade of 500 ms that starts at 0, an "afterPrev" entry with a delay of 250
  // gets 750.
  return parXml(node, startMs, recipes[entry.effect](behavioursOf(entry, nextId)).join(""));
}

type Pair = readonly [x: number, y: number];
const whole: Pair = [100_000, 100_000];
/**
 * One percent of the full size.
 */
const speck: Pair = [1000, 1000];

/** The behaviours of each effect, in the order written. */
const recipes: Record<AnimationEffect, (does: ReturnType<typeof behavioursOf>) => string[]> = {
  appear: ({ show }) => [show()],
  fade: ({ show, filter }) => [show(), filter("in", "fade")],
  // #ppt_y is the middle of the shape as a share of the slide's height. At 1+#ppt_h/2 its top edge
  // touches the slide's lower edge, so it starts just out of sight; x stays the same.
  flyIn: ({ show, values }) => [
    show(),
    values("ppt_x", { 0: "#ppt_x", 100000: "#ppt_x" }),
    values("ppt_y", { 0: "1+#ppt_h/2", 100000: "#ppt_y" }),
  ],
  wipe: ({ show, filter }) => [show(), filter("in", "wipe(up)")],
  wipeDown: ({ show, filter }) => [show(), filter("in", "wipe(down)")],
  splitIn: ({ show, filter }) => [show(), filter("in", "split(inHorizontal)")],
  bounce: ({ show, values }) => [
    show(),
    values("ppt_y", {
      0: "#ppt_y-0.25",
      55000: "#ppt_y",
      70000: "#ppt_y-0.08",
      85000: "#ppt_y",
      92000: "#ppt_y-0.03",
      100000: "#ppt_y",
    }),
  ],
  // Width grows from nothing while height stays whole, which looks like a turn about the upright
  // axis.
  flipIn: ({ show, filter, scale }) => [show(), filter("in", "fade"), scale([0, 100_000], whole)],
  zoom: ({ show, scale }) => [show(), scale([0, 0], whole)],
  pulse: ({ scaleAndBack }) => [scaleAndBack(106_000)],
  // A full turn: 21,600,000 / 60,000 = 360 degrees.
  spin: ({ rotate }) => [rotate(21_600_000)],
  grow: ({ scaleBy }) => [scaleBy(150_000)],
  teeter: ({ values }) => [
    values("ppt_r", {
      0: "#ppt_r",
      12500: "#ppt_r-9",
      37500: "#ppt_r+9",
      62500: "#ppt_r-6",
      87500: "#ppt_r+3",
      100000: "#ppt_r",
    }),
  ],
  disappear: ({ hideAtOnce }) => [hideAtOnce()],
  // Exits hide the shape as their last step, or it could be seen again once the movement or filter
  // is over.
  fadeOut: ({ filter, hide }) => [filter("out", "fade"), hide()],
  flyOut: ({ values, hide }) => [
    values("ppt_x", { 0: "#ppt_x", 100000: "#ppt_x" }),
    values("ppt_y", { 0: "#ppt_y", 100000: "1+#ppt_h/2" }),
    hide(),
  ],
  wipeOut: ({ filter, hide }) => [filter("out", "wipe(down)"), hide()],
  // A quarter turn backwards, -90 degrees, while the shape shrinks.
  shrink: ({ scale, rotate, hide }) => [scale(whole, speck), rotate(-5_400_000), hide()],
  zoomOut: ({ scale, hide }) => [scale(whole, speck), hide()],
  motionPath: ({ motion }) => [motion()],
};

function targetXml({ spid, paragraph }: AnimationEntry): string {
  const range = xmlElement("p:pRg", { st: paragraph, end: paragraph });
  // Paragraph 0 is a valid target, so the test is for undefined and not for a falsy value.
  const within = paragraph === undefined ? "" : `<p:txEl>${range}</p:txEl>`;
  return `<p:tgtEl>${xmlElement("p:spTgt", { spid }, within)}</p:tgtEl>`;
}

/**
 * A path that is missing or blank becomes the default, a move to the right by a quarter of the
 * slide's width. "M 0 0 L 1 1" gets " E" added; a path that already ends in a separate E is left
 * as it is.
 */
function closedPath({ motionPath }: AnimationEntry): string {
  const path = motionPath?.trim() || DEFAULT_MOTION_PATH;
  return /\bE$/.test(path) ? path : `${path} E`;
}

/** What an entry's effect can be made of. */
function behavioursOf(entry: AnimationEntry, nextId: NodeIds) {
  const dur = lengthOf(entry);
  // Both numbers are taken for every entry, used or not, so ids can have gaps. Drawing them later
  // would change the numbering of all nodes that follow.
  const [showId, hideId] = [nextId(), nextId()];
  // A function, because each behaviour needs a node with an id of its own. fill="hold" keeps the
  // end state after the duration.
  const held = () => xmlElement("p:cTn", { id: nextId(), dur, fill: "hold" });
  const behaviour = (node: string, names: readonly string[] = [], attributes?: Attributes) => {
    const list = names.map(name => `<p:attrName>${name}</p:attrName>`).join("");
    // Without names the list is an empty string, and the element is left out.
    const changed = list && `<p:attrNameLst>${list}</p:attrNameLst>`;
    return xmlElement("p:cBhvr", attributes, node + targetXml(entry) + changed);
  };
  const visibility = (id: number, delay: number, value: string) => {
    const node = xmlElement("p:cTn", { id, dur: 1, fill: "hold" }, startXml(delay));
    return `<p:set>${behaviour(node, ["style.visibility"])}<p:to><p:strVal val="${value}"/></p:to></p:set>`;
  };
  const size = (name: string, [x, y]: Pair) => xmlElement(name, { x, y });
  const scaling = (node: string, sizes: string) =>
    `<p:animScale>${behaviour(node)}${sizes}</p:animScale>`;
  return {
    show: () => visibility(showId, 0, "visible"),
    // Hiding takes the last millisecond: with 500 it starts at 499 and lasts 1. lengthOf gives at
    // least 1, so the delay is never negative.
    hide: () => visibility(hideId, dur - 1, "hidden"),
    hideAtOnce: () => visibility(nextId(), 0, "hidden"),
    filter: (transition: "in" | "out", filter: string) =>
      xmlElement(
        "p:animEffect",
        { transition, filter },
        behaviour(xmlElement("p:cTn", { id: nextId(), dur })),
      ),
    /** `points` are values by thousandths of a percent of the duration. */
    values: (name: string, points: Readonly<Record<number, string>>) => {
      // Whole-number keys of an object are listed in rising order, so the points come out sorted
      // by time.
      const list = Object.entries(points).map(
        ([tm, value]) => `<p:tav tm="${tm}"><p:val><p:strVal val="${value}"/></p:val></p:tav>`,
      );
      const content = `${behaviour(held(), [name], { additive: "base" })}<p:tavLst>${list.join("")}</p:tavLst>`;
      return xmlElement("p:anim", { calcmode: "lin", valueType: "num" }, content);
    },
    scale: (from: Pair, to: Pair) => scaling(held(), size("p:from", from) + size("p:to", to)),
    scaleBy: (by: number) => scaling(held(), size("p:by", [by, by])),
    // Half the duration goes out and autoRev plays the other half back: 500 ms is 250 each way.
    scaleAndBack: (by: number) =>
      scaling(
        xmlElement("p:cTn", { id: nextId(), dur: dur / 2, autoRev: 1, fill: "hold" }),
        size("p:by", [by, by]),
      ),
    rotate: (by: number) => xmlElement("p:animRot", { by }, behaviour(held(), ["r"])),
    motion: () =>
      xmlElement(
        "p:animMotion",
        { origin: "layout", path: closedPath(entry), pathEditMode: "relative" },
        behaviour(held(), ["ppt_x", "ppt_y"]),
      ),
  };
}
