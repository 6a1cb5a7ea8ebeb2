/*
 * Turns a reason for refusing a model into a failure with a fixed message and a broader failure
 * code. Checks call demand with a condition and a reason, and a falsy condition throws a
 * ModelImportError, which looks the reason up in one table. The type of the reasons comes from the
 * keys of that table, so a new reason needs only a new row.
 */
import { Failure, type FailureCode } from "../../common/failures.ts";

/**
 * Reasons may share a message and still differ in code, as INVALID_GLB and OLD_GLB do.
 */
const refusals = {
  INVALID_BUNDLE: ["The model bundle is invalid.", "MODEL_UNSAFE"],
  INVALID_GLB: ["The GLB model is invalid.", "MODEL_DAMAGED"],
  INVALID_GLTF: ["The glTF model is invalid.", "MODEL_DAMAGED"],
  OLD_GLB: ["The GLB model is invalid.", "MODEL_VERSION"],
  OLD_GLTF: ["The glTF model is invalid.", "MODEL_VERSION"],
  INVALID_OBJ: ["The OBJ model is invalid.", "MODEL_DAMAGED"],
  INVALID_STL: ["The STL model is invalid.", "MODEL_DAMAGED"],
  INVALID_PLY: ["The PLY model is invalid.", "MODEL_DAMAGED"],
  COMPRESSED: ["The model is compressed.", "MODEL_COMPRESSED"],
  UNSAFE_URI: ["The model contains an unsafe resource reference.", "MODEL_UNSAFE"],
  TOO_MANY_VERTICES: ["The model exceeds the vertex limit.", "MODEL_TOO_LARGE"],
  TOO_MANY_FILES: ["Model bundle contains too many files.", "MODEL_TOO_LARGE"],
  BUNDLE_TOO_LARGE: ["Model bundle exceeds the size limit.", "MODEL_TOO_LARGE"],
  NO_SIDECAR: ["Model sidecar is unavailable.", "MODEL_PART_MISSING"],
} as const satisfies Record<string, readonly [message: string, FailureCode]>;

export type ImportCode = keyof typeof refusals;

/** Its message is the page's answer. */
export class ModelImportError extends Failure {
  override readonly name = "ModelImportError";
  constructor(why: ImportCode, about?: string) {
    const [message, code] = refusals[why];
    super(code, message, { about });
  }
}

/**
 * After the call the compiler takes the condition as true, so a parsed value that may be undefined
 * can be used without another test. Zero and the empty string fail too.
 */
export function demand(condition: unknown, why: ImportCode): asserts condition {
  if (!condition) throw new ModelImportError(why);
}
