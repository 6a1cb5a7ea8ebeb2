/** What can be done with the selected nodes. */
import { MathUtils } from "three";
import type { ThreedNode, Vec3 } from "../../../../main/threed/project/document.ts";
import { type Command, command, type Entry, field, say } from "../../common/index.ts";
import { newNode, nextPlace, placed, withDescendants } from "../project/document.ts";
import type { Project } from "../project/project.ts";
import { isSolid, type Solid } from "../stage/solids.ts";

/**
 * The key becomes the type of the new node and the label both its command and its first name.
 */
const solidNames: Record<Solid, string> = {
  box: say("Hình lập phương", "Cube"),
  sphere: say("Hình cầu", "Sphere"),
  cylinder: say("Hình trụ", "Cylinder"),
  cone: say("Hình nón", "Cone"),
};
/**
 * Given to each new solid, and the starting values of the material form for a node that has no
 * material.
 */
const plainMaterial = { kind: "standard", color: "#4c8df6", opacity: 1 } as const;
const anyNumber = { step: "any" } as const;
/**
 * For values that are a part of a whole, from 0 to 1, with no fixed step between.
 */
const share = { min: 0, max: 1, step: "any" } as const;

/**
 * Builds one command for each solid. Place and adapter are worked out here and not in run, so the
 * list has to be built again after an edit for the next solid to get a new place.
 */
export function solidCommands(project: Project, onAdded: () => void): Command[] {
  const { document } = project;
  const more = {
    adapter: document.manifest.activeAdapter,
    material: plainMaterial,
    transform: placed({ x: nextPlace(document), y: 0.5, z: 0 }),
    data: { size: 1 },
  };
  return Object.entries(solidNames).map(([type, label]) => ({
    label,
    run() {
      // The node is added first, so onAdded already finds it in the project.
      project.edit("node:add", newNode(type, label, more));
      onAdded();
    },
  }));
}

/**
 * Commands that change which nodes there are and how they hang together. They work on the
 * selection as it was when the list was built.
 */
export function structureCommands(project: Project): Entry[] {
  const { nodes, selection } = project.document;
  const ids = selection.nodeIds;
  // Removing or moving a node takes its descendants along, so they count as touched even if only
  // their ancestor is selected.
  const touched = withDescendants(project.document, ids);
  // One locked node among the touched is enough to forbid these commands: a group with a locked
  // child cannot be deleted, though the group itself is free.
  const when = ids.length > 0 && !nodes.some(({ id, locked }) => locked && touched.has(id));
  // Ungrouping works on the primary node alone, and only if that is a group.
  const group = nodes.find(({ id, type }) => id === selection.primaryNodeId && type === "group");
  // Touched nodes are left out, since attaching a node to itself or to its own descendant would
  // close a circle in the tree.
  const parents = nodes
    .filter(({ id }) => !touched.has(id))
    .map(({ id, name }) => ({ value: id, label: name }));
  return [
    {
      label: say("Chọn tất cả", "Select all"),
      keys: "Ctrl+A",
      run: () =>
        project.edit(
          "selection:set",
          nodes.map(({ id }) => id),
        ),
    },
    {
      label: say("Nhân bản", "Duplicate"),
      keys: "Ctrl+D",
      when: ids.length > 0,
      // Locked nodes may be duplicated, so this asks only for a selection.
      run: () => project.edit("node:duplicate", ids),
    },
    {
      label: say("Xoá", "Delete"),
      keys: ["Delete", "Backspace"],
      when,
      run: () => project.edit("node:remove", ids),
    },
    "-",
    {
      label: say("Nhóm lại", "Group"),
      keys: "Ctrl+G",
      when,
      run: () => project.edit("node:group", ids, say("Nhóm", "Group")),
    },
    {
      label: say("Bỏ nhóm", "Ungroup"),
      keys: "Ctrl+Shift+G",
      when: when && !!group,
      run: () => group && project.edit("node:ungroup", group.id),
    },
    command({
      label: say("Gắn vào", "Attach to"),
      when,
      fields: () => ({
        parent: field.choice<string>(say("Vật thể", "Node"), "", [
          { value: "", label: say("Không gắn vào đâu", "Nothing") },
          ...parents,
        ]),
      }),
      // The choice "" means no parent, which the project expects as null.
      run: ({ parent }) => project.edit("node:reparent", ids, parent || null),
    }),
  ];
}

/**
 * Forms are filled from the primary node. Name, transform and size are then written to it alone,
 * while material, visibility and lock go to the whole selection.
 */
export function propertyCommands(project: Project): Entry[] {
  const { nodes, selection } = project.document;
  const ids = selection.nodeIds;
  const primary = nodes.find(({ id }) => id === selection.primaryNodeId);
  // Without a primary node an empty group takes its place, so that the commands can still be
  // built; their conditions then keep them disabled.
  const node = primary ?? newNode("group", "");
  // Without a primary node the comparison is undefined === false, so nothing counts as free.
  const isFree = primary?.locked === false;
  return [
    command({
      label: say("Đổi tên", "Rename"),
      keys: "F2",
      when: isFree,
      fields: () => ({ name: field.text(say("Tên", "Name"), node.name, { required: true }) }),
      run: ({ name }) => project.edit("node:update-name", [node.id], name.trim()),
    }),
    vectorCommand(say("Vị trí", "Position"), "position"),
    vectorCommand(say("Góc xoay (độ)", "Rotation (degrees)"), "rotation", MathUtils.RAD2DEG),
    vectorCommand(say("Tỉ lệ", "Scale"), "scale"),
    command({
      label: say("Kích thước", "Size"),
      when: isFree && isSolid(node.type),
      // A size that is missing, zero or not a number is offered as 1.
      fields: () => ({
        size: field.number(say("Chiều rộng", "Width"), Number(node.data.size) || 1, {
          min: 0.01,
          ...anyNumber,
        }),
      }),
      run: ({ size }) => project.edit("node:update-data", [node.id], { size }),
    }),
    {
      ...materialCommand(node, material => project.edit("node:update-material", ids, material)),
      when: isFree && node.type !== "group",
    },
    "-",
    {
      label: say("Ẩn", "Hidden"),
      when: !!primary,
      checked: !node.visible,
      // The opposite of the primary node's state goes to every selected node, so a mixed selection
      // becomes uniform instead of each node being flipped.
      run: () => project.edit("node:update-visibility", ids, !node.visible),
    },
    {
      label: say("Khoá", "Locked"),
      when: !!primary,
      checked: node.locked,
      // Must not depend on isFree, or a locked node could never be unlocked.
      run: () => project.edit("node:update-lock", ids, !node.locked),
    },
  ];

  // factor leads from the stored unit to the one shown, and run divides by it again: a rotation of
  // π/2 is shown as 90 and stored as π/2.
  function vectorCommand(label: string, key: keyof ThreedNode["transform"], factor = 1): Command {
    const old = node.transform[key];
    // Six significant digits hide the noise of the conversion, so π/6 reads 30; the plus sign
    // turns the text back into a number and drops trailing zeros.
    const axis = (name: keyof Vec3) =>
      field.number(name.toUpperCase(), +(old[name] * factor).toPrecision(6), anyNumber);
    return command({
      label,
      when: isFree,
      fields: () => ({ x: axis("x"), y: axis("y"), z: axis("z") }),
      run: ({ x, y, z }) =>
        project.edit("node:update-transform", [node.id], {
          ...node.transform,
          [key]: { ...old, x: x / factor, y: y / factor, z: z / factor },
        }),
    });
  }
}

/**
 * Has no condition of its own; the caller adds one and decides through change which nodes get the
 * material.
 */
function materialCommand(
  node: ThreedNode,
  change: (material: ThreedNode["material"]) => void,
): Command {
  const old: NonNullable<ThreedNode["material"]> = node.material ?? plainMaterial;
  const kinds = {
    standard: say("Thường", "Standard"),
    physical: say("Như thật", "Physical"),
    basic: say("Phẳng", "Flat"),
    own: say("Của mô hình", "The model's own"),
  };
  // Hides nothing from run: it only ties the other fields to the chosen kind, as they mean nothing
  // for the model's own material.
  const when = ({ kind }: Readonly<Record<string, unknown>>) => kind !== "own";
  return command({
    label: say("Chất liệu", "Material"),
    fields: () => ({
      kind: field.choice(say("Kiểu", "Kind"), old.kind, kinds),
      color: field.colour(say("Màu", "Colour"), old.color, { when }),
      opacity: field.number(say("Độ đục (0 đến 1)", "Opacity (0 to 1)"), old.opacity, {
        ...share,
        when,
      }),
      metalness: field.number(say("Ánh kim (0 đến 1)", "Metalness (0 to 1)"), old.metalness ?? 0, {
        ...share,
        when,
      }),
      roughness: field.number(
        say("Độ nhám (0 đến 1)", "Roughness (0 to 1)"),
        old.roughness ?? 0.6,
        { ...share, when },
      ),
      wireframe: field.check(say("Chỉ vẽ khung dây", "Wireframe only"), old.wireframe, { when }),
    }),
    // "own" exists only in the form. It is stored as null, and the values of the other fields are
    // dropped.
    run: ({ kind, ...rest }) => change(kind === "own" ? null : { kind, ...rest }),
  });
}
