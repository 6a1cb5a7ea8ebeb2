import { formulaText, measurementText } from "./commands/notes.ts";
import { type Document, withDescendants } from "./project/document.ts";

/** The formulas of what can be seen, and what was measured, for the class to read beside the scene. */
export function PresentedNotes({ document }: { document: Document }) {
  const { nodes, formulas, measurements } = document;
  const hidden = withDescendants(
    document,
    nodes.filter(({ visible }) => !visible).map(({ id }) => id),
  );
  const nameOf = (nodeId: string) => nodes.find(({ id }) => id === nodeId)?.name;
  const notes = [
    ...formulas
      .filter(({ nodeId }) => !hidden.has(nodeId))
      .map(formula => [formula.id, `${nameOf(formula.nodeId)}: ${formulaText(formula)}`]),
    ...measurements.map(measurement => [measurement.id, measurementText(document, measurement)]),
  ];
  if (!notes.length) return null;
  return (
    <ul className="scene-notes">
      {notes.map(([id, text]) => (
        <li key={id}>{text}</li>
      ))}
    </ul>
  );
}
