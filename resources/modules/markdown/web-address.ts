/** The address of a picture that lies on the web, in one spelling; undefined for any other picture. */
export function webAddress(source: string): string | undefined {
  return /^https?:/i.test(source) ? URL.parse(source)?.href : undefined;
}
