import { demand } from "./errors.ts";

export const MAX_BUNDLE_FILES = 64;
export const MAX_BUNDLE_BYTES = 256 * 1024 ** 2;
const MAX_MODEL_VERTICES = 5_000_000;

/** What the check of a model's own file finds. */
export interface ModelFacts {
  readonly vertexCount: number;
  /** The files that it refers to, from its own folder. */
  readonly sidecars: readonly string[];
}

export function boundedVertices(count: number): number {
  demand(count <= MAX_MODEL_VERTICES, "TOO_MANY_VERTICES");
  return count;
}

/** A relative path of at most eight steps that stays in its folder, and means the same in an address. */
export function isSafeBundlePath(path: string): boolean {
  const steps = path.split("/");
  return (
    path.length <= 240 &&
    steps.length <= 8 &&
    steps.every(step => /^(?!\.\.?$)[^\\\0?#%:]+$/.test(step))
  );
}

export function safeSidecars(references: readonly string[]): string[] {
  // Many programs begin each of them with "./".
  const paths = references.map(reference => reference.replace(/^\.\//, ""));
  demand(paths.every(isSafeBundlePath), "UNSAFE_URI");
  return [...new Set(paths)];
}
