const messages = {
  INVALID_BUNDLE: "The model bundle is invalid.",
  INVALID_GLB: "The GLB model is invalid.",
  INVALID_GLTF: "The glTF model is invalid.",
  INVALID_OBJ: "The OBJ model is invalid.",
  INVALID_STL: "The STL model is invalid.",
  INVALID_PLY: "The PLY model is invalid.",
  UNSAFE_URI: "The model contains an unsafe resource reference.",
  TOO_MANY_VERTICES: "The model exceeds the vertex limit.",
  TOO_MANY_FILES: "Model bundle contains too many files.",
  BUNDLE_TOO_LARGE: "Model bundle exceeds the size limit.",
  NO_SIDECAR: "Model sidecar is unavailable.",
} as const;

export type ImportCode = keyof typeof messages;

/** Its message is the page's answer. */
export class ModelImportError extends Error {
  override readonly name = "ModelImportError";
  constructor(code: ImportCode) {
    super(messages[code]);
  }
}

export function demand(condition: unknown, code: ImportCode): asserts condition {
  if (!condition) throw new ModelImportError(code);
}
