/** Measurements and formulas: what a project says about its nodes. */
import { command, type Entry, field, say } from "../../common/index.ts";
import type { Document } from "../project/document.ts";
import type { Project } from "../project/project.ts";

/**
 * Without a label the names of the nodes are used: A and B, 2.5 and "cm" give "A – B: 2,5 cm",
 * with a decimal comma. The space before the unit does not break, and a degree sign gets none, as
 * in "90°".
 */
export function measurementText(
  { nodes }: Document,
  { label, nodeIds, value, unit }: Document["measurements"][number],
): string {
  // A node that is not found leaves an empty place, because join writes undefined as nothing.
  const names = nodeIds.map(id => nodes.find(node => node.id === id)?.name).join(" – ");
  return `${label || names}: ${value.toLocaleString("vi", { maximumFractionDigits: 2 })}${unit === "°" ? "" : "\u00a0"}${unit}`;
}

/**
 * The text of a source may be absent or of another type; the kind is shown then.
 */
export function formulaText({ kind, source }: Document["formulas"][number]): string {
  return typeof source.text === "string" ? source.text : kind;
}

/**
 * Distances and angles need an exact number of selected nodes, while the formula commands look at
 * the primary node only.
 */
export function noteCommands(project: Project): Entry[] {
  const { document } = project;
  const { nodeIds, primaryNodeId } = document.selection;
  // The first formula of the primary node decides whether the form changes one or adds one.
  const formula = document.formulas.find(({ nodeId }) => nodeId === primaryNodeId);
  const measurements = document.measurements.map(measurement => ({
    value: measurement.id,
    label: measurementText(document, measurement),
  }));
  // Serves both commands, which differ only in how many ids are selected.
  const measure = () => project.edit("measurement:add", nodeIds);
  return [
    {
      label: say("Đo khoảng cách giữa hai vật thể", "Distance between two nodes"),
      when: nodeIds.length === 2,
      run: measure,
    },
    {
      label: say("Đo góc giữa ba vật thể", "Angle between three nodes"),
      when: nodeIds.length === 3,
      run: measure,
    },
    command({
      label: say("Xoá số đo", "Remove a measurement"),
      when: measurements.length > 0,
      // The first measurement is chosen beforehand; with none, "" stands in and the command is
      // disabled.
      fields: () => ({
        id: field.choice<string>(
          say("Số đo", "Measurement"),
          measurements[0]?.value ?? "",
          measurements,
        ),
      }),
      run: ({ id }) => project.edit("measurement:remove", id),
    }),
    "-",
    command({
      label: formula
        ? say("Sửa công thức", "Change the formula")
        : say("Thêm công thức", "Add a formula"),
      when: primaryNodeId !== null,
      fields: () => ({
        text: field.text(say("Công thức", "Formula"), formula && formulaText(formula), {
          required: true,
          hint: "V = a³",
        }),
      }),
      // Both titles of the form end here. An existing formula is updated under its id, so it is
      // not added a second time.
      run: source =>
        formula
          ? project.edit("formula:update", formula.id, source)
          : project.edit("formula:add", { nodeId: primaryNodeId ?? "", kind: "text", source }),
    }),
    {
      label: say("Xoá công thức", "Remove the formula"),
      when: !!formula,
      run: () => formula && project.edit("formula:remove", formula.id),
    },
  ];
}
