import { attempt } from "../../common/attempt.ts";
import { extractFontFace, type Weighted } from "./faces.ts";
import type { ResolvedFont } from "./resolver.ts";

/** A face as a page must load it: under this family, weight and style. */
export interface PrivateFontFace extends Weighted {
  id: string;
  family: string;
}

const faceOf = (family: string, { bold, italic }: Weighted): PrivateFontFace => ({
  id: `${family}|${Number(bold)}${Number(italic)}`,
  ...{ family, bold, italic },
});

/** The faces that were measured with and that a page cannot find by name. None is ever forgotten. */
export class PrivateFaces {
  readonly #faces = new Map<string, { face: PrivateFontFace; path?: string; offset: number }>();

  add({ family, path, offset }: ResolvedFont, look: Weighted): void {
    const face = faceOf(family, look);
    this.#faces.set(face.id, { face, path, offset });
  }

  /** One from before Unicode, which is no file here: the host of PDFs makes it for all pages. */
  addMade(family: string, look: Weighted): void {
    const face = faceOf(family, look);
    this.#faces.set(face.id, { face, offset: 0 });
  }

  list(): PrivateFontFace[] {
    return Array.from(this.#faces.values(), ({ face }) => face);
  }

  read(id: string): Uint8Array | null {
    const { path, offset = 0 } = this.#faces.get(id) ?? {};
    return (path && attempt(() => extractFontFace({ path, offset }))) || null;
  }
}
