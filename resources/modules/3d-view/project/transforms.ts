/*
 * Converts between the transforms that a document stores, relative to the parent, and matrices for
 * places in the scene. Matrices are built afresh on each call, so callers may change the result in
 * place.
 */
import { Euler, Matrix4, Quaternion, Vector3 } from "three";
import type { Document, Transform } from "./document.ts";

export function matrixOf({ position, rotation: { x, y, z, order }, scale }: Transform): Matrix4 {
  const turn = new Quaternion().setFromEuler(new Euler(x, y, z, order));
  return new Matrix4().compose(new Vector3().copy(position), turn, new Vector3().copy(scale));
}

/**
 * The angles come back in XYZ order, whatever order the node had; the turn is the same.
 */
export function transformOf(matrix: Matrix4): Transform {
  const [position, turn, scale] = [new Vector3(), new Quaternion(), new Vector3()];
  matrix.decompose(position, turn, scale);
  const rotation = { ...plain(new Euler().setFromQuaternion(turn)), order: "XYZ" } as const;
  return { position: plain(position), rotation, scale: plain(scale) };
}

/** From a node's own space to that of the scene. */
export function worldMatrix(document: Document, id: string | null): Matrix4 {
  // Null or an unknown id ends the climb with the identity. Parents must not form a circle, or it
  // never ends.
  const node = document.nodes.find(candidate => candidate.id === id);
  return node
    ? worldMatrix(document, node.parentId).multiply(matrixOf(node.transform))
    : new Matrix4();
}

export function worldPosition(document: Document, id: string): Vector3 {
  return new Vector3().setFromMatrixPosition(worldMatrix(document, id));
}

/** A vector as a document holds it. */
export function plain({ x, y, z }: Transform["position"]): Transform["position"] {
  return { x, y, z };
}
