import { attempt } from "../../common/attempt.ts";
import { extractFontFace, type Weighted } from "./faces.ts";
import type { ResolvedFont } from "./resolver.ts";

/** A face as a page must load it: under this family, weight and style. */
export interface PrivateFontFace extends Weighted {
  id: string;
  family: string;
}

/** The faces that were measured with and that a page cannot find by name. None is ever forgotten. */
export class PrivateFaces {
  readonly #faces = new Map<string, { face: PrivateFontFace; path: string; offset: number }>();

  add({ family, path, offset }: ResolvedFont, { bold, italic }: Weighted): void {
    const id = `${family}|${Number(bold)}${Number(italic)}`;
    this.#faces.set(id, { face: { id, family, bold, italic }, path, offset });
  }

  list(): PrivateFontFace[] {
    return Array.from(this.#faces.values(), ({ face }) => face);
  }

  read(id: string): Uint8Array | null {
    const place = this.#faces.get(id);
    return (place && attempt(() => extractFontFace(place))) ?? null;
  }
}
