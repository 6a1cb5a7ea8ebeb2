/** Asks the user for a picture of this computer. Nothing when they cancel. */
export function pickPictureFile(): Promise<File | undefined> {
  const input = Object.assign(document.createElement("input"), { type: "file", accept: "image/*" });
  return new Promise(resolve => {
    input.onchange = input.oncancel = () => resolve(input.files?.[0]);
    input.click();
  });
}
