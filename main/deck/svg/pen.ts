import { type Attributes, type Size, tag } from "./markup.ts";

export interface DrawOptions {
  /** Differs for every drawing in one page, also for two of the same slide: all ids begin with it. */
  idPrefix: string;
  /**
   * The address under which an image is drawn, for a page that converts metafiles or keeps images apart from the
   * markup. It is told how large the image is on the slide. Without it the data URL is written.
   */
  imageAddress?(dataUrl: string, shown: Size): string | undefined;
}

/** Letters and digits stay; no two texts give the same result, and none holds a hyphen. */
const idPart = (text: string) =>
  text.replace(/[^A-Za-z0-9]/g, other => `_${other.charCodeAt(0).toString(36)}_`);

/** Collects the definitions of one element, under ids that no other element or drawing has. */
export class Pen {
  readonly options: DrawOptions;
  /** The element lies in groups that mirror it; its text must not show that. */
  readonly mirrored: boolean;
  readonly #stem: string;
  readonly #ids = new Map<string, string>();
  #definitions = "";
  #made = 0;

  constructor(options: DrawOptions, owner: string, mirrored = false) {
    this.options = options;
    this.mirrored = mirrored;
    this.#stem = `d${idPart(options.idPrefix)}-${idPart(owner)}-`;
  }

  newId(): string {
    return this.#stem + this.#made++;
  }

  /** Defines a gradient, pattern, filter, mask or clip, once, and gives the value that refers to it. */
  define(name: string, attributes: Attributes, content: string): string {
    const key = tag(name, attributes, content);
    let id = this.#ids.get(key);
    if (!id) {
      id = this.newId();
      this.#ids.set(key, id);
      this.#definitions += tag(name, { id, ...attributes }, content);
    }
    return `url(#${id})`;
  }

  definitions(): string {
    return this.#definitions && tag("defs", {}, this.#definitions);
  }

  imageAddress(dataUrl: string | undefined, shown: Size): string | undefined {
    if (!dataUrl || !this.options.imageAddress) return dataUrl;
    return this.options.imageAddress(dataUrl, shown);
  }
}
