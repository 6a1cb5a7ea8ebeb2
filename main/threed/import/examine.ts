/** Checks a model and the files that it refers to. Runs in a worker: a text of 256 MiB takes seconds. */
import { hash } from "node:crypto";
import { constants, type FileHandle, open, realpath, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { ModelFormat } from "../../../bridge/records/threed.ts";
import { isInside, readOpenFile } from "../project/paths.ts";
import { demand, ModelImportError } from "./errors.ts";
import { checkGlbModel, checkGltfModel } from "./gltf.ts";
import { identityOf } from "./identity.ts";
import { isSafeBundlePath, MAX_BUNDLE_BYTES, MAX_BUNDLE_FILES } from "./limits.ts";
import { checkObjModel, checkPlyModel, checkStlModel } from "./meshes.ts";

export interface ExaminedFile {
  /** From the model's folder. */
  readonly path: string;
  readonly sha256: string;
  readonly identity: string;
}

const checks = {
  glb: checkGlbModel,
  gltf: checkGltfModel,
  obj: checkObjModel,
  stl: checkStlModel,
  ply: checkPlyModel,
};

/** `entry` is a real path. Its own file comes first. */
export async function examineModel(
  entry: string,
  format: ModelFormat,
): Promise<{ vertexCount: number; files: ExaminedFile[] }> {
  let room = MAX_BUNDLE_BYTES;
  const read = async (path: string, file: FileHandle) => {
    room -= (await file.stat()).size;
    demand(room >= 0, "BUNDLE_TOO_LARGE");
    const identity = await identityOf(file);
    const bytes = await readOpenFile(file, MAX_BUNDLE_BYTES);
    return { bytes, examined: { path, identity, sha256: hash("sha256", bytes) } };
  };

  await using own = await open(entry);
  const { bytes, examined } = await read(basename(entry), own);
  demand(isSafeBundlePath(examined.path), "INVALID_BUNDLE");
  const { vertexCount, sidecars } = checks[format](bytes);
  demand(sidecars.length < MAX_BUNDLE_FILES, "TOO_MANY_FILES");
  const files = [examined];
  for (const path of sidecars.filter(path => path !== examined.path)) {
    await using file = await openSidecar(dirname(entry), path);
    files.push((await read(path, file)).examined);
  }
  return { vertexCount, files };
}

/** Opens a regular file that really lies in the model's folder or below it. */
async function openSidecar(folder: string, path: string): Promise<FileHandle> {
  let file: FileHandle | undefined;
  try {
    // Without waiting: a pipe under that name would never answer.
    file = await open(
      join(folder, path),
      constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK,
    );
    const real = await realpath(join(folder, path));
    const [opened, found] = [await file.stat({ bigint: true }), await stat(real, { bigint: true })];
    demand(
      opened.isFile() &&
        isInside(folder, real) &&
        opened.dev === found.dev &&
        opened.ino === found.ino,
      "NO_SIDECAR",
    );
    return file;
  } catch {
    await file?.close();
    throw new ModelImportError("NO_SIDECAR", path);
  }
}
