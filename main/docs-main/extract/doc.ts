import { createRequire } from "node:module";

type Extractor = new () => {
  extract(bytes: Buffer): Promise<{ getBody(options: { filterUnicode: boolean }): string }>;
};

/** The text of a document in Word's older, binary format. */
export async function legacyDocToText(bytes: Buffer): Promise<string> {
  const WordExtractor: Extractor = createRequire(import.meta.url)("word-extractor");
  return (await new WordExtractor().extract(bytes)).getBody({ filterUnicode: false });
}
