/*
 * Draws the side list of a project from its document alone and keeps no state. The tree is
 * flattened by outline into rows with a depth, each row carrying its formulas, and a click is
 * handed to the owner through onPick. Measurements and the origin of the primary node's model
 * follow below, if there are any.
 */
import { Icon } from "../../../ui/index.ts";
import { say } from "../common/index.ts";
import { formulaText, measurementText } from "./commands/notes.ts";
import { type Document, outline } from "./project/document.ts";
import { unknownLicense } from "./sources/add-model.ts";

/**
 * isAdding is true when Shift, Ctrl or Meta was held during the click; what that does to the
 * selection is up to the owner.
 */
interface Props {
  document: Document;
  onPick(id: string, isAdding: boolean): void;
}

/** The nodes of a project with their formulas, what was measured, and where the selected model comes from. */
export function NodeList({ document, onPick }: Props) {
  const { nodes, formulas, measurements, provenance, selection } = document;
  // Undefined when there is no primary node or its data names no asset.
  const assetId = nodes.find(({ id }) => id === selection.primaryNodeId)?.data.assetId;
  const origin = provenance.find(record => record.assetId === assetId);
  // Grouped once, so that the rows need not search all formulas. A node without formulas has no
  // entry, hence the optional call in its row.
  const formulasOf = Map.groupBy(formulas, ({ nodeId }) => nodeId);
  // A set, as each row asks whether it is selected.
  const selected = new Set(selection.nodeIds);
  return (
    <aside className="nodes" aria-label={say("Vật thể", "Nodes")}>
      <h2>{say("Vật thể", "Nodes")}</h2>
      {outline(document).map(({ node: { id, name, type, visible, locked }, depth }) => (
        <button
          key={id}
          type="button"
          className="node"
          style={{ marginLeft: `${Math.min(depth, 6)}rem` }}
          aria-pressed={selected.has(id)}
          data-hidden={!visible || undefined}
          onClick={({ shiftKey, ctrlKey, metaKey }) => onPick(id, shiftKey || ctrlKey || metaKey)}
        >
          <Icon name={type === "group" ? "folder" : "shapes"} size={16} />
          <span>
            {name}
            {formulasOf.get(id)?.map(formula => (
              <small key={formula.id}>{formulaText(formula)}</small>
            ))}
          </span>
          {locked && <Icon name="lock" size={16} />}
        </button>
      ))}
      {measurements.length > 0 && <h2>{say("Số đo", "Measurements")}</h2>}
      {measurements.map(measurement => (
        <p key={measurement.id}>{measurementText(document, measurement)}</p>
      ))}
      {origin && (
        <>
          <h2>{say("Nguồn và giấy phép", "Source and licence")}</h2>
          <p>{origin.source.title}</p>
          <p>
            {origin.license.code === unknownLicense.code
              ? say("Chưa rõ giấy phép", "Licence unknown")
              : origin.license.code}
          </p>
          {origin.license.attribution && <p>{origin.license.attribution}</p>}
        </>
      )}
    </aside>
  );
}
