import type { Shell } from "./contract.ts";

/** The system's clipboard. Contents travel in base64, by the browser's names of their types. */
export const clipboard = {
  async writeClipboard(contents) {
    const blobs = Object.entries(contents).map(([type, base64]) => {
      const bytes = Uint8Array.from(atob(base64), character => character.charCodeAt(0));
      return [type, new Blob([bytes], { type: type.replace(/^web /, "") })];
    });
    if (!blobs.length) return navigator.clipboard.writeText("");
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
  },
  async clipboardTypes() {
    return (await navigator.clipboard.read()).flatMap(item => item.types);
  },
  async readClipboard(type) {
    const item = (await navigator.clipboard.read()).find(one => one.types.includes(type));
    return item && base64Of(await item.getType(type));
  },
} satisfies Partial<Shell>;

function base64Of(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).split(",")[1] ?? "");
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}
