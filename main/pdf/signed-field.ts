/** What a signature says of the form's field in which it stands. By this the PDF page knows that the field is signed. */
export function signedFieldText(name: string): string {
  return `Dunmo visual signature field: ${name}`;
}
