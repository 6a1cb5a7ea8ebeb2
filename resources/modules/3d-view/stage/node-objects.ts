/** The nodes of a document as objects of a scene. Only what has changed is made anew. */
import {
  DoubleSide,
  Group,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  type Plane,
} from "three";
import { clone } from "three/addons/utils/SkeletonUtils.js";
import type { ThreedNode } from "../../../../main/threed/project/document.ts";
import { outline } from "../project/document.ts";
import type { Project } from "../project/project.ts";
import { matrixOf } from "../project/transforms.ts";
import { modelOf } from "./models.ts";
import { isSolid, solids } from "./solids.ts";

interface Shown {
  /**
   * The version shown last, compared with the next one by identity.
   */
  node: ThreedNode;
  /** Carries the node's transform, its body and its children. */
  readonly holder: Group;
  /** Undoes the body; a model that is still being read then never shows. */
  leave(): void;
}

export interface NodeListener {
  /** A model has arrived. */
  changed(): void;
  unshowable(node: ThreedNode, reason: unknown): void;
}

export class NodeObjects {
  readonly root = new Group();
  /** Every body is cut by these. */
  readonly cuts: Plane[] = [];
  readonly #shown = new Map<string, Shown>();
  readonly #listener: NodeListener;

  constructor(listener: NodeListener) {
    this.#listener = listener;
  }

  holderOf(id: string | null): Object3D | undefined {
    return this.#shown.get(id ?? "")?.holder;
  }

  /** The node that a part of a body belongs to, when it can be seen. */
  nodeAt(part: Object3D): ThreedNode | undefined {
    const way: Object3D[] = [];
    part.traverseAncestors(object => way.push(object));
    // Ancestors are listed from the nearest up, so the first match is the innermost node. It is
    // found by `uuid`, which `show` sets to the node id.
    const holder = way.find(object => this.holderOf(object.uuid));
    return way.every(({ visible }) => visible)
      ? this.#shown.get(holder?.uuid ?? "")?.node
      : undefined;
  }

  show(project: Project): void {
    // Starts with everything shown; what the document still lists is struck off, and the rest is
    // removed at the end.
    const gone = new Map(this.#shown);
    for (const { node } of outline(project.document)) {
      gone.delete(node.id);
      const known = this.#shown.get(node.id);
      // The holder outlives changes of body, so its children stay attached when the body is made
      // anew.
      const holder = known?.holder ?? Object.assign(new Group(), { uuid: node.id });
      // Compared by identity: an edit to `data` or `material` must bring a new object, since a
      // change in place would go unnoticed.
      const looksSame = known?.node.data === node.data && known.node.material === node.material;
      if (!looksSame) known?.leave();
      this.#shown.set(node.id, {
        node,
        holder,
        leave: looksSame ? known.leave : this.#embody(holder, node, project),
      });
      Object.assign(holder, { name: node.name, visible: node.visible });
      matrixOf(node.transform).decompose(holder.position, holder.quaternion, holder.scale);
      // The parent's holder must exist by now, so `outline` has to list parents before children;
      // otherwise the node lands under the root.
      const parent = this.holderOf(node.parentId) ?? this.root;
      if (holder.parent !== parent) parent.add(holder);
    }
    // Comes after the loop, when surviving children have already moved to their new parents.
    for (const [id, { holder, leave }] of gone) {
      leave();
      holder.removeFromParent();
      this.#shown.delete(id);
    }
  }

  #embody(holder: Group, node: ThreedNode, { document, files }: Project): () => void {
    // Leaving detaches this group, so a model that arrives late is put into something no longer in
    // the scene.
    const place = new Group();
    const material = node.material && materialOf(node.material);
    const wear = (body: Object3D) => {
      place.add(body).traverse(part => {
        if (!(part instanceof Mesh)) return;
        part.material = material ?? part.material;
        // The materials share the one `cuts` array, which must therefore be edited in place and
        // not replaced.
        for (const worn of [part.material].flat() as Material[]) worn.clippingPlanes = this.cuts;
      });
    };
    // A size that is missing, zero or not a number becomes 1.
    const geometry = isSolid(node.type)
      ? solids[node.type](Number(node.data.size) || 1)
      : undefined;
    const asset = document.assets.find(({ id }) => id === node.data.assetId);
    if (geometry) wear(new Mesh(geometry, new MeshStandardMaterial()));
    else if (asset) {
      modelOf(asset, files).then(
        ({ object }) => {
          // `modelOf` can give the same object to several nodes, and an object has one parent, so
          // each node wears a clone. The `SkeletonUtils` version also ties skinned meshes to their
          // cloned bones.
          wear(clone(object));
          this.#listener.changed();
        },
        reason => this.#listener.unshowable(node, reason),
      );
    }
    holder.add(place);
    // Disposes what was made for this node; geometry from a file is shared with other clones and
    // is left alone.
    return () => {
      place.removeFromParent();
      geometry?.dispose();
      material?.dispose();
    };
  }
}

function materialOf({
  kind,
  color,
  opacity,
  wireframe = false,
  metalness = 0,
  roughness = 0.6,
}: NonNullable<ThreedNode["material"]>): Material {
  // At opacity 0.5 the material blends and writes no depth, so it does not hide what is drawn
  // after it.
  const common = {
    color,
    opacity,
    wireframe,
    transparent: opacity < 1,
    depthWrite: opacity === 1,
    side: DoubleSide,
  };
  if (kind === "basic") return new MeshBasicMaterial(common);
  return new (kind === "physical" ? MeshPhysicalMaterial : MeshStandardMaterial)({
    ...common,
    metalness,
    roughness,
  });
}
