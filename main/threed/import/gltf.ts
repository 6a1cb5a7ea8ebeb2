/*
 * Checks a glTF model, as plain JSON or packed as GLB, and returns its vertex count and the
 * outside files it needs. A GLB file first has its chunks walked and its JSON cut out; from there
 * both forms take the same path. The form only decides which error is thrown and whether a buffer
 * may lack a reference.
 */
import { isUtf8 } from "node:buffer";
import { z } from "zod";
import { isRecord, recordOf, tryParseJson } from "../../common/loose-values.ts";
import { checkGltfCounts } from "./counts.ts";
import { demand, ModelImportError } from "./errors.ts";
import { boundedVertices, MAX_BUNDLE_BYTES, type ModelFacts, safeSidecars } from "./limits.ts";

type Form = "GLTF" | "GLB";

const MAX_DATA_URI_BYTES = 64 * 1024 ** 2;
const jsonChunk = 0x4e4f534a;

/** The library that draws models reads none of these. */
const compressions = new Set([
  "KHR_draco_mesh_compression",
  "EXT_meshopt_compression",
  "KHR_meshopt_compression",
  "KHR_texture_basisu",
]);

/**
 * Left open on purpose: a reference that is no string gets through the schema and is refused by
 * outsideFile as UNSAFE_URI.
 */
const uri = z.unknown().optional();
const gltfDocument = z.object({
  asset: z.object({ version: z.string().regex(/^2\.\d+(\.\d+)?$/) }),
  buffers: z.array(z.object({ uri, byteLength: z.int().min(0).max(MAX_BUNDLE_BYTES) })).default([]),
  images: z.array(z.object({ uri })).default([]),
  meshes: z
    .array(
      z.object({
        primitives: z.array(z.object({ attributes: z.object({ POSITION: z.int().optional() }) })),
      }),
    )
    .default([]),
  accessors: z.array(z.unknown()).default([]),
  extensionsRequired: z.array(z.string()).default([]),
});
const accessor = z.object({ count: z.int().min(0) });

export function checkGltfModel(file: Buffer): ModelFacts {
  return checkGltfDocument(file, "GLTF");
}

/** The chunks fill the file exactly, and the first is the document. */
export function checkGlbModel(file: Buffer): ModelFacts {
  const head = file.toString("latin1", 0, 8);
  demand(head !== "glTF\x01\0\0\0", "OLD_GLB");
  const isGlb = file.length >= 20 && head === "glTF\x02\0\0\0";
  // The length test in isGlb comes first, so the reads at 8 and 16 stay within the file.
  demand(
    isGlb && file.readUInt32LE(8) === file.length && file.readUInt32LE(16) === jsonChunk,
    "INVALID_GLB",
  );
  // With chunks of 100 and 200 bytes in a file of 328, `at` goes 12, 120, 328 and stops. A chunk
  // that claims too much carries `at` past the end, where the bounds test fails before anything is
  // read.
  for (let at = 12; at !== file.length; at += 8 + file.readUInt32LE(at)) {
    demand(at + 8 <= file.length && file.readUInt32LE(at) % 4 === 0, "INVALID_GLB");
  }
  const chunk = file.subarray(20, 20 + file.readUInt32LE(12));
  // Zero bytes that pad the chunk would break the JSON parser. A chunk of nothing but zeros
  // becomes empty.
  return checkGltfDocument(chunk.subarray(0, chunk.findLastIndex(byte => byte !== 0) + 1), "GLB");
}

function checkGltfDocument(json: Buffer, form: Form): ModelFacts {
  const invalid = `INVALID_${form}` as const;
  // TextDecoder would replace bad bytes without complaint, so they are ruled out beforehand.
  const document = isUtf8(json) && tryParseJson(new TextDecoder().decode(json));
  // Must come before the schema, which would refuse version "1.0" as merely invalid.
  demand(!isOld(document), `OLD_${form}`);
  const { data } = gltfDocument.safeParse(document);
  demand(data, invalid);
  demand(!data.extensionsRequired.some(name => compressions.has(name)), "COMPRESSED");
  const references = [...data.buffers, ...data.images].flatMap(({ uri }) =>
    uri === undefined ? [] : [uri],
  );
  const sidecars = safeSidecars(references.flatMap(outsideFile));
  // Only a GLB file has a buffer of its own.
  demand(form === "GLB" || data.buffers.every(({ uri }) => uri !== undefined), invalid);
  let vertexCount = 0;
  // Primitives that share an accessor each count: two that use one of 1000 vertices make 2000. A
  // POSITION that points at no accessor is refused.
  for (const { attributes } of data.meshes.flatMap(mesh => mesh.primitives)) {
    if (attributes.POSITION === undefined) continue;
    const positions = accessor.safeParse(data.accessors[attributes.POSITION]).data;
    demand(positions, invalid);
    vertexCount = boundedVertices(vertexCount + positions.count);
  }
  // Takes the raw document, because the parsed data has lost its nodes.
  checkGltfCounts(document);
  return { vertexCount, sidecars };
}

/** The first version may leave its number out, but has its meshes in a record. */
function isOld(document: unknown): boolean {
  const { asset, meshes } = recordOf(document);
  return /^[01]\b/.test(String(recordOf(asset).version)) || isRecord(meshes);
}

/** The file that a reference names, which has its blanks written as "%20"; none for one that holds its data itself. */
function outsideFile(reference: unknown): string[] {
  demand(typeof reference === "string", "UNSAFE_URI");
  if (!reference.startsWith("data:")) return [decoded(reference)];
  const [head = ""] = /^data:[^,;\s]{1,100};base64,/.exec(reference) ?? [];
  const data = reference.slice(head.length);
  const padding = data.endsWith("==") ? 2 : Number(data.endsWith("="));
  const isBase64 =
    data && data.length % 4 === 0 && !/[^A-Za-z0-9+/]/.test(data.slice(0, data.length - padding));
  // Four characters stand for three bytes, less the padding: "TQ==" is 4 / 4 * 3 - 2 = 1 byte. The
  // limit thus applies to the decoded size.
  demand(head && isBase64 && (data.length / 4) * 3 - padding <= MAX_DATA_URI_BYTES, "UNSAFE_URI");
  return [];
}

function decoded(reference: string): string {
  try {
    // Decoding comes before safeSidecars, which so sees "..%2Fa.bin" as "../a.bin". A malformed
    // escape such as "%zz" throws here.
    return decodeURIComponent(reference);
  } catch {
    throw new ModelImportError("UNSAFE_URI");
  }
}
