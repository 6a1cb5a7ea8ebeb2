/** An address that may be opened outside the application: the text itself, or null when its scheme is another. */
export function allowedUrl(
  text: unknown,
  schemes: readonly string[] = ["http:", "https:"],
): string | null {
  const scheme = typeof text === "string" ? URL.parse(text)?.protocol : undefined;
  return scheme && schemes.includes(scheme) ? (text as string) : null;
}

/** Whether a link leads to a page or a person, and does nothing else. */
export const isWebAddress = (href: string): boolean => /^(?:https?:\/\/|mailto:)/i.test(href);
