/** OBJ, STL and PLY: formats that hold little but a mesh. */
import { isUtf8 } from "node:buffer";
import { demand } from "./errors.ts";
import { boundedVertices, type ModelFacts, safeSidecars } from "./limits.ts";

const MAX_PLY_HEADER_BYTES = 1024 ** 2;

const isText = (file: Buffer) => isUtf8(file) && !file.includes(0);

function countLines(text: string, beginning: RegExp): number {
  let count = 0;
  while (beginning.test(text)) boundedVertices(++count);
  return count;
}

export function checkObjModel(file: Buffer): ModelFacts {
  demand(isText(file), "INVALID_OBJ");
  const text = new TextDecoder().decode(file);
  const libraries = file.includes("mtllib") ? text.matchAll(/^[ \t]*mtllib[ \t]+(\S.*)/gm) : [];
  const sidecars = safeSidecars(Array.from(libraries, ([, name = ""]) => name.trim()));
  const vertexCount = countLines(text, /^[ \t]*v[ \t]/gm);
  demand(vertexCount, "INVALID_OBJ");
  return { vertexCount, sidecars };
}

/** A binary file may begin with "solid" too: only a text ends with "endsolid". */
export function checkStlModel(file: Buffer): ModelFacts {
  const lastLine =
    file
      .toString("latin1", Math.max(0, file.length - 4096))
      .trimEnd()
      .split("\n")
      .at(-1) ?? "";
  const isAscii =
    /^\s*solid(\s|$)/i.test(file.toString("latin1", 0, 80)) &&
    /^[ \t]*endsolid(\s|$)/i.test(lastLine);
  if (isAscii && isUtf8(file)) return checkAsciiStl(file);
  demand(file.length >= 84, "INVALID_STL");
  const triangles = file.readUInt32LE(80);
  const vertexCount = boundedVertices(3 * triangles);
  demand(file.length === 84 + 50 * triangles, "INVALID_STL");
  return { vertexCount, sidecars: [] };
}

function checkAsciiStl(file: Buffer): ModelFacts {
  const text = file.toString("latin1");
  const vertexCount = countLines(text, /^[ \t]*vertex[ \t]/gim);
  const hasFacets = /^[ \t]*facet[ \t]+normal/im.test(text);
  demand(isText(file) && hasFacets && vertexCount > 0 && vertexCount % 3 === 0, "INVALID_STL");
  return { vertexCount, sidecars: [] };
}

/** Its body is not looked at. */
export function checkPlyModel(file: Buffer): ModelFacts {
  const start = file.toString("latin1", 0, MAX_PLY_HEADER_BYTES);
  const lines = start.slice(0, Math.max(0, start.search(/\nend_header\r?\n/))).split(/\r?\n|\r$/);
  const after = (beginning: string) =>
    lines.find(line => line.startsWith(beginning))?.slice(beginning.length) ?? "";
  const count = after("element vertex ");
  const isKnown =
    lines[0] === "ply" && /^(ascii|binary_little_endian) 1\.0$/.test(after("format "));
  demand(isKnown && /^(0|[1-9]\d{0,14})$/.test(count), "INVALID_PLY");
  return { vertexCount: boundedVertices(Number(count)), sidecars: [] };
}
