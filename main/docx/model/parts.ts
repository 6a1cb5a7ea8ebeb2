/**
 * Gives the plain data shapes for what a document keeps beside its body: theme, fonts, settings,
 * comments, protection, notes and sources. Both protection types build on `PasswordHash`, and a
 * note nests its formatted runs by paragraph. A flag typed `true` has no `false`: it is present or
 * left out, so test for presence.
 */
export interface DocxThemeFonts {
  major: string;
  minor: string;
  eastAsia?: string;
  majorEastAsia?: string;
  minorCs?: string;
  majorCs?: string;
  /** Typefaces by script code. */
  majorScripts?: Record<string, string>;
  minorScripts?: Record<string, string>;
  eaLang?: string;
}

export type ThemeSlot =
  "dk1" | "lt1" | "dk2" | "lt2" | `accent${1 | 2 | 3 | 4 | 5 | 6}` | "hlink" | "folHlink";

export type DocxThemeColors = { name?: string } & Partial<Record<ThemeSlot, string>>;

export interface DocxFontInfo {
  name: string;
  altName?: string;
  panose?: string;
  family?: string;
  pitch?: string;
}

export interface DocxSettings {
  autoHyphenation?: true;
  defaultTabStopTwips?: number;
  balanceDbcsSpacing?: true;
}

export interface DocxComment {
  id: string;
  author: string;
  initials?: string;
  date?: string;
  text: string;
  paraId?: string;
  done?: true;
  /** The comment that this one answers. */
  parentId?: string;
}

/**
 * Each field is optional, so protection without a password is an object that has none of them.
 */
export interface PasswordHash {
  hash?: string;
  salt?: string;
  spinCount?: number;
  algorithmSid?: number;
}

export interface DocxProtection extends PasswordHash {
  edit: string;
  enforced: boolean;
}

export interface DocxWriteProtection extends PasswordHash {
  recommended?: true;
}

export interface DocxNote {
  id: string;
  text: string;
  /** Only when some run has a format. */
  richParas?: DocxNoteRun[][];
}

export interface DocxNoteRun {
  text: string;
  bold?: true;
  italic?: true;
  underline?: true;
  strike?: true;
  color?: string;
  /**
   * Half points keep sizes such as 10.5 points whole: that one is 21.
   */
  sizeHalfPoints?: number;
  caps?: "all" | "small";
}

/** An entry of the bibliography. */
export interface DocxSource {
  tag: string;
  type: string;
  author: string;
  title: string;
  year: string;
  publisher?: string;
  url?: string;
}
