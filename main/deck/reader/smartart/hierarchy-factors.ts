import { elementsOf, type XmlElement } from "../../../common/xml/tree.ts";

/** The distances of an organisation chart, in widths of a box, and its largest text in points. */
export interface HierarchyFactors {
  /** The height of a box. */
  readonly boxAspect: number;
  /** Between neighbours, and between rows. */
  readonly sibSp: number;
  readonly sp: number;
  /** From a parent's edge to the line that its hanging children are joined to. */
  readonly trunkOff: number;
  readonly hangIndent: number;
  readonly fontMax: number;
}

const ORG_CHART_DEFAULTS: HierarchyFactors = {
  boxAspect: 0.5,
  sibSp: 0.21,
  sp: 0.21,
  trunkOff: 0.1,
  hangIndent: 0.25,
  fontMax: 65,
};

const box = /^rootComposite1?$/;

/** Which constraint of a layout definition sets a factor, and where its number stands. */
const constraints: readonly {
  readonly factor: keyof HierarchyFactors;
  readonly where: Readonly<Record<string, RegExp>>;
  readonly value?: string;
  readonly scale?: number;
}[] = [
  {
    factor: "boxAspect",
    where: { type: /^h$/, for: /^des$/, forName: box, refForName: box },
  },
  { factor: "sibSp", where: { type: /^sibSp$/, refForName: box } },
  { factor: "sp", where: { type: /^sp$/, for: /^des$/, forName: /^hierRoot1$/ } },
  {
    factor: "trunkOff",
    where: { type: /^w$/, for: /^ch$/, forName: /^rootConnector1?$/ },
    scale: 0.5,
  },
  { factor: "fontMax", where: { type: /^primFontSz$/ }, value: "val" },
];

/** The factors that a layout definition sets, the usual ones for the rest. */
export function readHierarchyFactors(layout: XmlElement | undefined): HierarchyFactors {
  const factors = { ...ORG_CHART_DEFAULTS };
  const written = constraintsIn(layout);
  for (const { factor, where, value = "fact", scale = 1 } of constraints) {
    const found = written.find(
      attributes =>
        attributes[value] !== undefined &&
        Object.entries(where).every(([name, pattern]) => pattern.test(attributes[name] ?? "")),
    );
    const number = Number(found?.[value]);
    if (number > 0 && Number.isFinite(number)) factors[factor] = number * scale;
  }
  return factors;
}

function constraintsIn(element: XmlElement | undefined): XmlElement["attributes"][] {
  return elementsOf(element).flatMap(child =>
    child.name === "dgm:constr" ? [child.attributes] : constraintsIn(child),
  );
}
