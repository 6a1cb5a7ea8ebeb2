/**
 * A saved file is read and drawn anew. Until then the pictures of its pages keep what had been put over them, which the
 * next drawing replaces together with the picture.
 */
export function keepEditsInSight(): void {
  for (const picture of document.querySelectorAll(".page-picture")) {
    const overlays = picture.parentElement?.querySelectorAll(":scope > .overlay") ?? [];
    for (const overlay of overlays) {
      const copy = overlay.cloneNode(true) as Element;
      for (const mark of copy.querySelectorAll(".frame, .outline, .handle")) mark.remove();
      picture.append(copy);
    }
  }
}
