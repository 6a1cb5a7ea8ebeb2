/** Where the user is. It hints at how a plain text is encoded, and decides how a workbook's numbers and dates look. */
export interface Region {
  /** Of the interface. */
  readonly language: string;
  /** Of the system. */
  readonly locale: string;
}
