/*
 * Builds the ops on sections from a zod shape and a writer call apiece. `sectionOp` parses the op
 * as soon as it is called and hands back a function that does the writing, so a bad field is
 * refused before the deck is touched. What the writer returns is recorded as `after`, and null or
 * undefined turns into a refusal.
 */
import { z } from "zod";
import type { OpenedDeck } from "../../reader/index.ts";
import {
  dropSection,
  insertSectionAt,
  retitleSection,
  shiftSection,
  writeSections,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { type OpSpec, refuse } from "../engine/contract.ts";
import { checked, position } from "../engine/values.ts";

const [id, name] = [z.string(), z.string()];
const sections = z.array(z.object({ id: id.default(""), name, slideIndices: z.array(position) }));

/** An op whose fields go to a writer, which gives what to record, or null. */
function sectionOp<Fields extends z.ZodRawShape>(
  fields: Fields,
  write: (opened: OpenedDeck, given: z.output<z.ZodObject<Fields>>) => unknown,
): OpSpec {
  const names = Object.keys(fields).map(field => `"${field}"`);
  return (op, { opened }) => {
    const given = checked(op, op, z.object(fields), `${names.join(" and ")}.`);
    return () => ({
      after: write(opened, given) ?? refuse(op, "the section change was rejected."),
    });
  };
}

/** Ops on the named runs of slides. */
export const sectionOps: OpGroup = {
  setSections: sectionOp({ sections }, (opened, given) => {
    // Nothing that `writeSections` returns is read here, so the literal true is what gets recorded
    // and what keeps the `??` from refusing.
    writeSections(opened, given.sections);
    return true;
  }),
  addSection: sectionOp({ atSlideIndex: z.number(), name }, (opened, given) =>
    insertSectionAt(opened, given.atSlideIndex, given.name),
  ),
  renameSection: sectionOp({ id, name }, (opened, given) =>
    retitleSection(opened, given.id, given.name),
  ),
  removeSection: sectionOp({ id }, (opened, given) => dropSection(opened, given.id)),
  moveSection: sectionOp({ id, dir: z.enum(["up", "down"]) }, (opened, given) =>
    shiftSection(opened, given.id, given.dir),
  ),
};
