/** The script that gives a page as it stands, as one text that needs no scripts. */
export const snapshotScript = `(${takeSnapshot})()`;

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const document: any;

/** Runs in the page, sent as source text: it must not use anything from outside itself. */
function takeSnapshot(): string {
  // biome-ignore lint/suspicious/noExplicitAny: elements of the browser
  type Node = any;
  const copy = document.documentElement.cloneNode(true);
  const pairs = (selector: string): [Node, Node][] => {
    const copies = copy.querySelectorAll(selector);
    return [...document.querySelectorAll(selector)].map((node, index) => [node, copies[index]]);
  };

  // Attributes say what a field held at first, not what the user has typed.
  for (const [field, copied] of pairs("input, textarea, option")) {
    if (field.tagName === "TEXTAREA") copied.textContent = field.value;
    else if (field.tagName === "OPTION") copied.toggleAttribute("selected", field.selected);
    else if (/^(checkbox|radio)$/.test(field.type))
      copied.toggleAttribute("checked", field.checked);
    else if (field.type !== "file") copied.setAttribute("value", field.value);
  }
  // Rules added by scripts stand in no text.
  for (const [style, copied] of pairs("style")) {
    if (style.sheet) copied.textContent = textOf(style.sheet);
  }
  for (const sheet of document.adoptedStyleSheets) {
    const style = document.createElement("style");
    style.textContent = textOf(sheet);
    copy.querySelector("head").append(style);
  }
  // Drawings, and pictures that only this page can reach, go along as data.
  for (const [picture, copied] of pairs('canvas, img[src^="blob:"]')) {
    const image = document.createElement("img");
    image.src = dataOf(picture);
    image.className = picture.className;
    const { width, height } = picture.getBoundingClientRect();
    image.style.cssText = `${picture.style.cssText};width:${width}px;height:${height}px`;
    copied.replaceWith(image);
  }
  for (const script of copy.querySelectorAll("script, noscript")) script.remove();
  if (!copy.querySelector("base")) {
    const base = document.createElement("base");
    base.href = document.baseURI;
    copy.querySelector("head").prepend(base);
  }
  return `<!doctype html>${copy.outerHTML}`;

  function textOf(sheet: Node): string {
    return [...sheet.cssRules].map(rule => rule.cssText).join("\n");
  }

  function dataOf(picture: Node): string {
    let canvas = picture;
    if (picture.tagName === "IMG") {
      canvas = document.createElement("canvas");
      canvas.width = picture.naturalWidth;
      canvas.height = picture.naturalHeight;
      canvas.getContext("2d").drawImage(picture, 0, 0);
    }
    try {
      return canvas.toDataURL();
    } catch {
      // A picture of another site may be shown, but not read.
      return "";
    }
  }
}
