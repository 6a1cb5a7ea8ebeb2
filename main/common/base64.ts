/** Bytes as the text in which some channels carry them. */
export function base64Of(bytes: Uint8Array): string {
  // Older browsers lack it.
  if (typeof bytes.toBase64 === "function") return bytes.toBase64();
  let text = "";
  // Larger pieces are more arguments than a function takes.
  for (let i = 0; i < bytes.length; i += 0x8000) {
    text += String.fromCharCode(...bytes.subarray(i, i + 0x8000));
  }
  return btoa(text);
}

/** Fails for a text that is no Base64. */
export function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  if (typeof Uint8Array.fromBase64 === "function") return Uint8Array.fromBase64(base64);
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i);
  return bytes;
}
