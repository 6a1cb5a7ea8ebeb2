/** The script that gives a page as it stands, as one text that needs no scripts. */
export const snapshotScript = `(${takeSnapshot})()`;

/** Runs before a page's own scripts, for the snapshot's sake: a font does not tell what it was made of. */
export const fontSourcesScript = `(${keepFontSources})()`;

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const document: any, window: any;

function keepFontSources(): void {
  window.FontFace = new Proxy(window.FontFace, {
    construct(FontFace, args, target) {
      const source = typeof args[1] === "string" ? args[1] : new Blob([args[1]]);
      return Object.defineProperty(
        Reflect.construct(FontFace, args, target),
        Symbol.for("tavri:source"),
        { value: source },
      );
    },
  });
}

/** Runs in the page, sent as source text: it must not use anything from outside itself. */
async function takeSnapshot(): Promise<string> {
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
  // The first rule of a kind counts: what has become a part of the text must not be refused.
  for (const policy of copy.querySelectorAll('meta[http-equiv="Content-Security-Policy" i]')) {
    policy.content = `style-src 'self' 'unsafe-inline'; font-src 'self' data:; ${policy.content}`;
  }
  const fonts = document.createElement("style");
  fonts.textContent = (await Promise.all([...document.fonts].map(ruleOf))).join("");
  copy.querySelector("head").append(fonts);
  return `<!doctype html>${copy.outerHTML}`;

  async function ruleOf(font: Node): Promise<string> {
    const source = font[Symbol.for("tavri:source")];
    if (!source || font.status !== "loaded") return "";
    const family = /^["']/.test(font.family) ? font.family : JSON.stringify(font.family);
    const rule = `@font-face { font-family: ${family}; font-style: ${font.style}; font-weight: ${font.weight};
      font-stretch: ${font.stretch}; unicode-range: ${font.unicodeRange}; size-adjust: ${font.sizeAdjust};
      ascent-override: ${font.ascentOverride}; descent-override: ${font.descentOverride};
      line-gap-override: ${font.lineGapOverride};
      src: ${typeof source === "string" ? source : `url(${await addressOf(source)})`} }`;
    // A document names its own fonts, and must not end the element with one.
    return rule.replaceAll("<", "\\3c ");
  }

  function addressOf(blob: Blob): Promise<string> {
    return new Promise(resolve => {
      const reader = new window.FileReader();
      reader.onloadend = () => resolve(reader.result);
      reader.readAsDataURL(blob);
    });
  }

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
