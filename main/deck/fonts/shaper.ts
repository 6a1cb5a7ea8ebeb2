import { readFile } from "node:fs/promises";

/** Shapes with the first face of a font file. */
export interface Shaper {
  /** The text's advance in ems, and whether the font has all of its glyphs. */
  shape(text: string): { ems: number; complete: boolean };
}

/** Fails when the file or the shaping engine cannot be read. */
export async function loadShaper(file: string): Promise<Shaper> {
  const bytes = await readFile(file);
  const engine = await import("harfbuzzjs");
  const face = new engine.Face(new engine.Blob(bytes), 0);
  const font = new engine.Font(face);
  const buffer = new engine.Buffer();
  return {
    shape(text) {
      buffer.reset();
      buffer.addText(text);
      buffer.guessSegmentProperties();
      engine.shape(font, buffer);
      const units = buffer.getGlyphPositions().reduce((total, { xAdvance }) => total + xAdvance, 0);
      return {
        ems: units / face.upem,
        complete: buffer.getGlyphInfos().every(({ codepoint }) => codepoint !== 0),
      };
    },
  };
}
