/** OBJ, STL and PLY: formats that hold little but a mesh. */
import { isUtf8 } from "node:buffer";
import { checkPlyCounts } from "./counts.ts";
import { demand } from "./errors.ts";
import { boundedVertices, type ModelFacts, safeSidecars } from "./limits.ts";
import { type PieceCheck, wholeLines } from "./pieces.ts";

/**
 * A zero byte is valid UTF-8, so it has to be looked for separately.
 */
const isText = (lines: Buffer) => isUtf8(lines) && !lines.includes(0);

/**
 * The expression needs its "g" flag: `test` then goes on behind the last match and fails after the
 * final one. Without the flag, a single match would keep the loop running forever.
 */
function countLines(text: string, beginning: RegExp): number {
  let count = 0;
  while (beginning.test(text)) count++;
  return count;
}

export function checkObjModel(): PieceCheck {
  const libraries: string[] = [];
  let vertexCount = 0;
  const lines = wholeLines(block => {
    demand(isText(block), "INVALID_OBJ");
    const text = new TextDecoder().decode(block);
    // Bounded after each block, so a model that is too large fails before the rest of it is read.
    vertexCount = boundedVertices(vertexCount + countLines(text, /^[ \t]*v[ \t]/gm));
    if (!block.includes("mtllib")) return;
    // The rest of the line is one name, spaces included. A line "mtllib \r" gives none, since the
    // gap before the name cannot run on into the next line.
    for (const [, name = ""] of text.matchAll(/^[ \t]*mtllib[ \t]+(\S.*)/gm))
      libraries.push(name.trim());
  });
  return {
    take: lines.take,
    facts() {
      // Hands over a last line that has no line break; it must come before the results are used.
      lines.end();
      const sidecars = safeSidecars(libraries);
      demand(vertexCount, "INVALID_OBJ");
      return { vertexCount, sidecars };
    },
  };
}

/** A binary file may begin with "solid" too: only a text ends with "endsolid". */
export function checkStlModel(size: number): PieceCheck {
  const head = Buffer.alloc(84);
  let [taken, vertices, facets, lastLine] = [0, 0, 0, ""];
  let [isUnicode, hasZeros] = [true, false];
  const lines = wholeLines(block => {
    // Once a block is no UTF-8 the file cannot be a text, and counting stops for good.
    isUnicode &&= isUtf8(block);
    if (!isUnicode) return;
    const text = block.toString("latin1");
    hasZeros ||= block.includes(0);
    vertices += countLines(text, /^[ \t]*vertex[ \t]/gim);
    facets += countLines(text, /^[ \t]*facet[ \t]+normal/gim);
    // A block of nothing but blank lines keeps the last line found before it.
    lastLine = text.trimEnd().split("\n").at(-1) || lastLine;
  });
  // Behind a shorter file the head is still filled with zeros. Cut at the file's size, a bare
  // "solid" ends where the word ends and is recognised.
  const isSolid = () => /^\s*solid(\s|$)/i.test(head.toString("latin1", 0, Math.min(80, size)));
  return {
    take(piece) {
      // The head is filled first, because `isSolid` reads it to decide about this same piece.
      if (taken < head.length) taken += piece.copy(head, taken);
      if (isSolid()) lines.take(piece);
    },
    facts() {
      lines.end();
      if (isSolid() && isUnicode && /^[ \t]*endsolid(\s|$)/i.test(lastLine)) {
        const vertexCount = boundedVertices(vertices);
        demand(!hasZeros && facets && vertexCount && vertexCount % 3 === 0, "INVALID_STL");
        return { vertexCount, sidecars: [] };
      }
      demand(size >= 84, "INVALID_STL");
      const triangles = head.readUInt32LE(80);
      const vertexCount = boundedVertices(3 * triangles);
      // 80 bytes of header, 4 for the count and 50 for each triangle: two triangles make 184 bytes
      // and 6 vertices.
      demand(size === 84 + 50 * triangles, "INVALID_STL");
      return { vertexCount, sidecars: [] };
    },
  };
}

/** Of its body only the size is looked at. */
export function checkPlyModel(file: Buffer, size: number): ModelFacts {
  const start = file.toString("latin1");
  // Without an end line the search gives -1, the header becomes empty, and the check of its first
  // line refuses the file.
  const header = start.slice(0, Math.max(0, start.search(/\nend_header\r?\n/)));
  const lines = header.split("\n").map(line => line.trimEnd());
  const after = (beginning: string) =>
    lines.find(line => line.startsWith(beginning))?.slice(beginning.length) ?? "";
  const count = after("element vertex ");
  const isKnown =
    lines[0] === "ply" && /^(ascii|binary_little_endian) 1\.0$/.test(after("format "));
  // At most 15 digits, so that `Number` holds the count exactly.
  demand(isKnown && /^(0|[1-9]\d{0,14})$/.test(count), "INVALID_PLY");
  const vertexCount = boundedVertices(Number(count));
  checkPlyCounts(header, size);
  return { vertexCount, sidecars: [] };
}
