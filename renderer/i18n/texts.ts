/** A table of texts by key, each in Vietnamese and English, so that neither language can lack one. */
export type Texts = Record<string, readonly [vi: string, en: string]>;
