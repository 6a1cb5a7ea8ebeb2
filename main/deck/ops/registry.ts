/*
 * Merges the op groups of the modules into one table and finds an op in it by name. If two groups
 * held the same name, the later one in the list would silently win, so names must be unique across
 * the modules.
 */
import { lookup } from "../reader/values.ts";
import { OP_SIGNATURES, type OpGroup } from "./catalogue.ts";
import { deckOps } from "./deck/deck.ts";
import { sectionOps } from "./deck/section.ts";
import { appearanceOps } from "./element/appearance.ts";
import { arrangementOps } from "./element/arrangement.ts";
import { placementOps } from "./element/placement.ts";
import { OpError, type OpSpec } from "./engine/contract.ts";
import { chartOps } from "./insert/chart.ts";
import { insertOps } from "./insert/insert.ts";
import { propertyOps } from "./slide/property.ts";
import { structureOps } from "./slide/structure.ts";
import { tableOps } from "./table/table.ts";
import { textFrameOps } from "./text/frame.ts";
import { textOps } from "./text/text.ts";

/** The ops of the catalogue by name, gathered from their modules. */
const OP_REGISTRY: OpGroup = {
  ...appearanceOps,
  ...arrangementOps,
  ...placementOps,
  ...textOps,
  ...textFrameOps,
  ...tableOps,
  ...insertOps,
  ...chartOps,
  ...structureOps,
  ...propertyOps,
  ...deckOps,
  ...sectionOps,
};

/** The op of a name; fails, with all names there are, when there is none. */
export function getOp(name: string): OpSpec {
  // The type admits undefined because the name comes from a request and may match nothing.
  const spec = lookup<OpSpec | undefined>(OP_REGISTRY, name);
  if (spec) return spec;
  // Lists names in the order of the catalogue and leaves out a signature that has no op behind it,
  // so the message offers only what can be run.
  const names = Object.keys(OP_SIGNATURES).filter(known => known in OP_REGISTRY);
  throw new OpError(`unknown op "${name}". Supported ops: [${names.join(", ")}].`);
}
