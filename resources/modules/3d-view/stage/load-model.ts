/** From the files of a model to something that can be drawn. */

import {
  Box3,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Line,
  LineBasicMaterial,
  LoadingManager,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  Points,
  PointsMaterial,
  Vector3,
} from "three";
import { Failure } from "../../../../main/common/failures.ts";
import {
  checkGltfCounts,
  checkPlyCounts,
  MAX_PLY_HEADER_BYTES,
} from "../../../../main/threed/import/counts.ts";
import { withPictures } from "../../../../main/threed/import/materials.ts";

/** The files of one model, by their paths from its folder. */
export type ModelFiles = (path: string) => Uint8Array | undefined;

export interface LoadedModel {
  /** With its middle at the origin. */
  readonly object: Object3D;
  /** Where its middle was in its file. */
  readonly middle: Vector3;
  readonly size: Vector3;
}

interface Source {
  readonly bytes: ArrayBuffer;
  readonly beside: ModelFiles;
  readonly manager: LoadingManager;
}

const [clay, slate] = [0xb4bcc8, 0x64748b];
const textOf = (bytes: AllowSharedBufferSource) => new TextDecoder().decode(bytes);

const loaders: Readonly<Record<string, (source: Source) => Promise<Object3D>>> = {
  glb: loadGltf,
  gltf: loadGltf,
  obj: loadObj,
  async stl({ bytes }) {
    const triangles = bytes.byteLength < 84 ? 0 : new DataView(bytes).getUint32(80, true);
    // A binary STL has an 80-byte header, a 32-bit count and 50 bytes per triangle, so two
    // triangles make exactly 184 bytes. Files of another length, including those too short for a
    // count, are read as text.
    if (bytes.byteLength !== 84 + 50 * triangles) return meshOf(textStl(textOf(bytes)));
    const { STLLoader } = await import("three/addons/loaders/STLLoader.js");
    // Many programs write no normals, or zeros.
    return meshOf(new STLLoader().parse(bytes).deleteAttribute("normal"));
  },
  async ply({ bytes }) {
    const { PLYLoader } = await import("three/addons/loaders/PLYLoader.js");
    // The counts are checked on the decoded header before the parser sees the file.
    const [header = ""] = textOf(bytes.slice(0, MAX_PLY_HEADER_BYTES)).split(/^end_header$/m);
    checkPlyCounts(header, bytes.byteLength);
    const geometry = new PLYLoader().parse(bytes);
    // A face count above zero makes a surface; "element face 0", or no such line, leaves a cloud
    // of points.
    if (/^element face 0*[1-9]/m.test(header)) return meshOf(geometry);
    return new Points(geometry, dotsOf(geometry));
  },
};

/**
 * Looks at own keys, so an inherited name such as "toString" does not pass for a format.
 */
export const canShow = (format: string) => Object.hasOwn(loaders, format);

/** Resolves when its pictures are there too. Nothing is read but the given files. */
export async function loadModel(
  format: string,
  entry: Uint8Array,
  beside: ModelFiles,
): Promise<LoadedModel> {
  const load = canShow(format) ? loaders[format] : undefined;
  if (!load) throw new Error("Unsupported model format.");
  const addresses: string[] = [];
  let pictures = Promise.resolve();
  // Embedded addresses pass through, and other paths become blob URLs of the given files. A
  // missing file becomes an empty blob instead of a network request.
  const manager = new LoadingManager().setURLModifier(path => {
    if (/^(data|blob):/.test(path)) return path;
    addresses.push(URL.createObjectURL(new Blob([(beside(path) ?? "") as BlobPart])));
    return addresses.at(-1) as string;
  });
  // A loader may return while its textures are still loading. The manager's start swaps in a
  // promise that its `onLoad` resolves; if nothing starts, the resolved one above stands.
  manager.onStart = () => {
    pictures = new Promise(resolve => {
      manager.onLoad = resolve;
    });
  };
  try {
    // The copy gives a buffer of exactly the file's length, even if `entry` is a view into a
    // larger one. The STL length test depends on that.
    const model = await load({ bytes: new Uint8Array(entry).buffer, beside, manager });
    await pictures;
    // The `true` measures the vertices themselves, not the turned boxes of the parts, which could
    // come out too large.
    const box = new Box3().setFromObject(model, true);
    const [middle, size] = [box.getCenter(new Vector3()), box.getSize(new Vector3())];
    // Written as a negation so that NaN is refused too, along with zero and infinite sizes.
    if (!(size.length() > 0 && size.length() < Infinity))
      throw new Error("The model has no extent.");
    // The shift goes on a wrapper, so the model's own transform stays as read: a middle at x = 10
    // puts the wrapper at x = -10.
    const object = new Group().add(model);
    object.position.sub(middle);
    return { object, middle, size };
  } catch (cause) {
    throw new Failure("MODEL_DAMAGED", "The model cannot be shown.", { cause });
  } finally {
    // Runs after the wait for the pictures; revoking sooner could break textures still being read.
    for (const address of addresses) URL.revokeObjectURL(address);
  }
}

async function loadGltf({ bytes, manager }: Source): Promise<Object3D> {
  const { GLTFLoader } = await import("three/addons/loaders/GLTFLoader.js");
  // The plugin callback runs before the parser builds anything, so a throw from the count check
  // stops the load. The returned object carries a name because the loader files plugins by name.
  const loader = new GLTFLoader(manager).register(({ json }) => {
    checkGltfCounts(json);
    return { name: "counts" };
  });
  const { scene } = await loader.parseAsync(bytes, "");
  // A glTF file may have no scene; the empty group then fails the extent check.
  return scene ?? new Group();
}

/** The library's reader takes hours over a text whose facets have no end. */
function textStl(text: string): BufferGeometry {
  // Reads the vertex lines alone, three in a row making a triangle, and leaves normals to
  // `meshOf`. A word that is no number becomes NaN, which the extent check refuses.
  const corners = text.matchAll(/^[ \t]*vertex[ \t]+(\S+)[ \t]+(\S+)[ \t]+(\S+)/gim);
  const places = Array.from(corners, ([, ...place]) => place.map(Number)).flat();
  return new BufferGeometry().setAttribute("position", new Float32BufferAttribute(places, 3));
}

async function loadObj({ bytes, beside, manager }: Source): Promise<Object3D> {
  const { OBJLoader } = await import("three/addons/loaders/OBJLoader.js");
  const { MTLLoader } = await import("three/addons/loaders/MTLLoader.js");
  const text = textOf(bytes);
  // A line may hold one name with spaces or several names, so both readings are tried: "my
  // part.mtl" gives "my part.mtl", "my" and "part.mtl". Names without a file are dropped below.
  const names = [...text.matchAll(/^[ \t]*mtllib[ \t]+(\S.*)/gm)].flatMap(([, line = ""]) => [
    line.trim(),
    ...line.split(/\s+/),
  ]);
  const libraries = [...new Set(names)].flatMap(name => {
    const library = beside(name);
    const folder = name.replace(/[^/]*$/, "");
    // A picture that did not come along would draw its surface black.
    const found = (path: string) => (beside(folder + path) ? folder + path : undefined);
    return library ? withPictures(textOf(library), found) : [];
  });
  const reader = new MTLLoader(manager);
  reader.setMaterialOptions({ side: DoubleSide });
  const materials = reader.parse(libraries.join("\n"), "");
  const loader = new OBJLoader();
  const model = (libraries.length ? loader.setMaterials(materials) : loader).parse(text);
  // Without a material of their own its parts would be white, like the light behind them.
  for (const part of libraries.length ? [] : model.children) {
    if (part instanceof Mesh) part.material = surfaceOf(part.geometry);
    else if (part instanceof Points) part.material = dotsOf(part.geometry);
    else if (part instanceof Line) part.material = new LineBasicMaterial({ color: slate });
  }
  return model;
}

function coloursOf(geometry: BufferGeometry, color: number) {
  // With vertex colours the base colour is left at the default white, because the two are
  // multiplied.
  return geometry.hasAttribute("color") ? { vertexColors: true } : { color };
}

function surfaceOf(geometry: BufferGeometry) {
  return new MeshStandardMaterial({
    ...coloursOf(geometry, clay),
    roughness: 0.6,
    side: DoubleSide,
  });
}

function dotsOf(geometry: BufferGeometry) {
  // Without attenuation the size is in pixels, so distant points stay visible.
  return new PointsMaterial({ ...coloursOf(geometry, slate), size: 4, sizeAttenuation: false });
}

function meshOf(geometry: BufferGeometry): Mesh {
  if (!geometry.hasAttribute("normal")) geometry.computeVertexNormals();
  return new Mesh(geometry, surfaceOf(geometry));
}
