import { Fragment } from "prosemirror-model";
import { bytesOf } from "../../../../main/common/base64.ts";
import { childSpans, nameOf, ownAttribute } from "../../../../main/common/xml/patch.ts";
import type { DocxReadContext } from "../../../../main/docx/context.ts";
import type { Frame } from "../../../../main/docx/package/pictures.ts";
import { elementBlock } from "../../../../main/docx/xml/raw.ts";
import { plainTextOfXml, textsOf } from "../../../../main/docx/xml/raw-text.ts";
import { metafileInFrame } from "../model/metafiles.ts";
import { BlockReader } from "../model/read-blocks.ts";
import { type Brought, hasOwnMark } from "../model/schema.ts";
import { texts } from "../texts.ts";
import { framed } from "./anchors.ts";
import { make } from "./dom.ts";
import { drawingOf } from "./drawings.ts";
import { elementsFor } from "./elements.ts";
import { equationOf } from "./equations.ts";
import type { Looks } from "./looks.ts";

interface ObjectAttrs {
  readonly xml: string;
  readonly text?: string;
  readonly brings?: Brought | null;
}

/** Draws the objects of one part. A drawing has its size at once, and is filled when what it shows has been read. */
export class Objects {
  readonly #looks: Looks;
  readonly #context: DocxReadContext;
  readonly #drawings = new Map<string, Promise<Element[]>>();
  #last: Promise<unknown> = Promise.resolve();

  constructor(looks: Looks, context: DocxReadContext) {
    this.#looks = looks;
    this.#context = context;
  }

  /** Resolves when all that was asked for so far shows. */
  async settled(): Promise<void> {
    if (this.#drawings.size > 0) await this.#last.then(nextTurn);
  }

  element({ xml, text, brings }: ObjectAttrs): HTMLElement {
    const name = nameOf(xml);
    if (name.startsWith("m:")) return equationOf(xml);
    if (name === "w:del" || name === "w:moveFrom")
      return make("span", "deleted", "", textsOf(xml, "w:delText|w:t").join(""));
    if (name === "w:ruby")
      return make(
        "ruby",
        "",
        "",
        text ?? "",
        make("rt", "", "", plainTextOfXml(elementBlock(xml, "w:rt"))),
      );
    if (name === "w:commentReference") return this.#comment(ownAttribute(xml, "w:id"), brings);
    if (name.endsWith("noteReference"))
      return hasOwnMark(xml)
        ? make("span", "note-mark")
        : this.#noteMark(noteKeyOf(xml) ?? "", brings);
    const { outer, frame, size } = framed(xml, this.#context !== this.#looks.source.context);
    void this.#drawing(xml, size, brings).then(content => {
      frame.replaceChildren(...content.map(child => child.cloneNode(true)));
    });
    return outer;
  }

  /** Its place in the text gives it another number. One whose note is missing has none. */
  #noteMark(key: string, brings: Brought | null | undefined): HTMLElement {
    const number = this.#context.noteNumbers?.get(key);
    const mark = make("span", "note-mark", "", String(number ?? "*"));
    if (number || brings?.note) mark.dataset.kind = key.split(":")[0];
    return mark;
  }

  /** One after the other, with a turn for the user between them. */
  #drawing(xml: string, size: Frame, brings: Brought | null | undefined): Promise<Element[]> {
    const known = this.#drawings.get(xml);
    if (known) return known;
    this.#context.pictures.showIn(size, this.#context.rels, xml);
    const drawing = this.#last
      .then(nextTurn)
      .then(async () =>
        drawingOf(xml, {
          context: await withPictures(this.#context, size, brings?.pictures),
          rootCss: this.#looks.rootCss,
          blocks: text => shownBlocks(text, this.#looks, this.#context),
        }),
      )
      .catch(() => [make("span", "kept", "", texts.keptObject)]);
    this.#drawings.set(xml, drawing);
    this.#last = drawing;
    return drawing;
  }

  #comment(id: string | undefined, brings: Brought | null | undefined): HTMLElement {
    const { author = "", text = "" } =
      brings?.comment ?? this.#looks.source.comments.find(comment => comment.id === id) ?? {};
    const mark = make("span", "comment");
    mark.dataset.text = author ? `${author}: ${text}` : text;
    mark.role = "note";
    mark.ariaLabel = `${texts.comment}: ${text}`;
    return mark;
  }
}

/** The blocks in an element that is shown and not edited, once their drawings are done. */
export async function shownBlocks(
  xml: string,
  looks: Looks,
  context: DocxReadContext,
): Promise<Node> {
  const objects = new Objects(looks, context);
  const blocks = Fragment.from(new BlockReader(xml, context).blocks(childSpans(xml)));
  const shown = elementsFor(looks, objects).serializeFragment(blocks);
  await objects.settled();
  return shown;
}

/** The context with the pictures that a new object brings along, as if the file had them. */
async function withPictures(
  context: DocxReadContext,
  frame: Frame,
  pictures: Brought["pictures"] = {},
): Promise<DocxReadContext> {
  const [rels, mediaByRid] = [new Map(context.rels), new Map(context.mediaByRid)];
  for (const [id, url] of Object.entries(pictures)) {
    const target = await shownUrl(url, frame);
    rels.set(id, { type: "image", target, targetMode: "External" });
    mediaByRid.set(id, target);
  }
  return { ...context, rels, mediaByRid };
}

async function shownUrl(url: string, frame: Frame): Promise<string> {
  const [, type = "", base64 = ""] = /^data:(image\/[ew]mf);base64,(.*)$/s.exec(url) ?? [];
  if (!base64) return url;
  return (await metafileInFrame(bytesOf(base64), type, frame)) ?? "";
}

const nextTurn = () => new Promise(resolve => setTimeout(resolve));

/** "footnote:2" for the reference to that note; nothing for any other object. */
export function noteKeyOf(xml: string): string | undefined {
  const kind = /^<w:((?:foot|end)note)Reference/.exec(xml)?.[1];
  return kind && `${kind}:${ownAttribute(xml, "w:id")}`;
}
