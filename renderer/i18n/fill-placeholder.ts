/** The text with the first occurrence of the token, for example "{n}", replaced by the value as it stands. */
export function fillPlaceholder(text: string, token: string, value: string | number): string {
  // A function, since "$&" and its like in a replacing text have a meaning of their own.
  return text.replace(token, () => String(value));
}
