/** Checks a model and the files that it refers to. Runs in a worker: a text of 256 MiB takes a second. */
import { createHash } from "node:crypto";
import { constants, type FileHandle, open, realpath, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { ModelFormat } from "../../../bridge/records/threed.ts";
import { isInside } from "../project/paths.ts";
import { MAX_PLY_HEADER_BYTES } from "./counts.ts";
import { demand, ModelImportError } from "./errors.ts";
import { checkGlbModel, checkGltfModel } from "./gltf.ts";
import { identityOf } from "./identity.ts";
import { isSafeBundlePath, MAX_BUNDLE_BYTES, MAX_BUNDLE_FILES } from "./limits.ts";
import { withPictures } from "./materials.ts";
import { checkObjModel, checkPlyModel, checkStlModel } from "./meshes.ts";
import { atOnce, type PieceCheck, readPieces } from "./pieces.ts";

export interface ExaminedFile {
  /** From the model's folder. */
  readonly path: string;
  readonly sha256: string;
  readonly identity: string;
}

type CheckFor = (size: number) => PieceCheck;

const checks: Record<ModelFormat, CheckFor> = {
  glb: atOnce(checkGlbModel),
  gltf: atOnce(checkGltfModel),
  obj: checkObjModel,
  stl: checkStlModel,
  ply: atOnce(checkPlyModel, MAX_PLY_HEADER_BYTES),
};

const unchecked: CheckFor = () => ({
  take() {},
  facts: () => ({ vertexCount: 0, sidecars: [] }),
});

/** Those that a page can draw. A library may name any file of the folder, to have it carried off. */
const PICTURE = /\.(?:png|jpe?g|gif|bmp|webp)$/i;
const materials = atOnce(file => {
  const pictures = new Set<string>();
  withPictures(new TextDecoder().decode(file), path => void pictures.add(path));
  return { vertexCount: 0, sidecars: [...pictures] };
});

/** `entry` is a real path. Its own file comes first. `missing` are pictures of its surfaces that do not come along. */
export async function examineModel(
  entry: string,
  format: ModelFormat,
): Promise<{ vertexCount: number; files: ExaminedFile[]; missing: string[] }> {
  let room = MAX_BUNDLE_BYTES;
  const examine = async (path: string, file: FileHandle, checkFor = unchecked) => {
    const identity = await identityOf(file);
    const { size } = await file.stat();
    room -= size;
    demand(room >= 0, "BUNDLE_TOO_LARGE");
    const check = checkFor(size);
    const hash = createHash("sha256");
    await readPieces(file, size, piece => {
      hash.update(piece);
      check.take(piece);
    });
    return { examined: { path, identity, sha256: hash.digest("hex") }, facts: check.facts };
  };

  const name = basename(entry);
  demand(isSafeBundlePath(name), "INVALID_BUNDLE");
  await using own = await open(entry);
  const { examined, facts } = await examine(name, own, checks[format]);
  const { vertexCount, sidecars } = facts();
  demand(sidecars.length < MAX_BUNDLE_FILES, "TOO_MANY_FILES");
  const files = [examined];
  const pictures = new Set<string>();
  for (const path of sidecars.filter(path => path !== name)) {
    await using file = await openSidecar(dirname(entry), path);
    const { examined, facts } = await examine(path, file, format === "obj" ? materials : unchecked);
    files.push(examined);
    for (const picture of facts().sidecars) pictures.add(path.replace(/[^/]*$/, "") + picture);
  }
  const missing: string[] = [];
  for (const path of pictures) {
    try {
      demand(PICTURE.test(path) && isSafeBundlePath(path), "UNSAFE_URI");
      await using file = await openSidecar(dirname(entry), path);
      const hasRoom = files.length < MAX_BUNDLE_FILES && (await file.stat()).size <= room;
      demand(hasRoom, "BUNDLE_TOO_LARGE");
      files.push((await examine(path, file)).examined);
    } catch {
      missing.push(path);
    }
  }
  return { vertexCount, files, missing };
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
