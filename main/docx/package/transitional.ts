import { attributeSpans, nextTag } from "../../common/xml/tags.ts";
import { convertUniversalMeasure } from "./measures.ts";
import { CANONICAL_PREFIXES, mapStrictNamespace, namespaces } from "./namespaces.ts";

type Attribute = [name: string, value: string];

/** Values by prefix. Those that an element sets are taken back when it ends, so a lookup costs the same at any depth. */
class Bindings extends Map<string, string | undefined> {
  bind(prefix: string, value: string, undo: (() => void)[]): void {
    const former = this.get(prefix);
    undo.push(() => this.set(prefix, former));
    this.set(prefix, value);
  }
}

interface Scopes {
  /** The namespace of each prefix as written. */
  readonly declared: Bindings;
  /** What each prefix as written is called in the result. */
  readonly renamed: Bindings;
  /** The namespace of each prefix of the result. */
  readonly output: Bindings;
  /** How many shapes lie around the place: Strict has their elements in the namespace of drawings. */
  shapes: number;
}

interface OpenElement {
  readonly name: string;
  readonly undo: (() => void)[];
}

/**
 * A part with Transitional namespaces, the usual prefixes and plain numbers for lengths. Only tags are rewritten;
 * what cannot be understood is copied.
 */
export function rewriteToTransitional(xml: string): string {
  const scopes: Scopes = {
    declared: new Bindings(),
    renamed: new Bindings(),
    output: new Bindings(),
    shapes: 0,
  };
  const open: OpenElement[] = [];
  const leave = (element: OpenElement | undefined) => {
    for (const undo of element?.undo.reverse() ?? []) undo();
    return element;
  };
  const pieces: string[] = [];
  let done = 0;
  for (let tag = nextTag(xml); tag; tag = nextTag(xml, done)) {
    pieces.push(xml.slice(done, tag.start));
    done = tag.end;
    if (tag.kind === "close") {
      pieces.push(`</${leave(open.pop())?.name ?? tag.name}>`);
      continue;
    }
    const written = attributeSpans(xml, tag).map(
      ({ name, valueStart, valueEnd }): Attribute => [name, xml.slice(valueStart, valueEnd)],
    );
    const undo: OpenElement["undo"] = [];
    const { name, attributes } = rewriteTag(tag.name, written, scopes, undo);
    const text = attributes
      .map(([key, value]) => ` ${key}="${value.replaceAll('"', "&quot;")}"`)
      .join("");
    pieces.push(`<${name}${text}${tag.kind === "empty" ? "/>" : ">"}`);
    if (tag.kind === "empty") leave({ name, undo });
    else open.push({ name, undo });
  }
  return pieces.join("") + xml.slice(done);
}

function splitName(name: string): [prefix: string, local: string] {
  const colon = name.indexOf(":");
  return [name.slice(0, Math.max(colon, 0)), name.slice(colon + 1)];
}

const joinName = (prefix: string, local: string) => (prefix ? `${prefix}:${local}` : local);
const isDeclaration = (name: string) => name === "xmlns" || name.startsWith("xmlns:");

function rewriteTag(
  writtenName: string,
  written: Attribute[],
  scopes: Scopes,
  undo: OpenElement["undo"],
) {
  const declared = declare(written, scopes, undo);
  const [prefix, local] = splitName(writtenName);
  const namespace = scopes.declared.get(prefix);
  const attributes = declared.flatMap(attribute =>
    isDeclaration(attribute[0])
      ? [attribute]
      : rewriteAttribute(attribute, namespace, local, scopes),
  );
  const inShape = scopes.shapes > 0 && namespace === namespaces.wp;
  if (inShape && scopes.output.get("wps") !== namespaces.wps) {
    attributes.push(["xmlns:wps", namespaces.wps]);
    scopes.output.bind("wps", namespaces.wps, undo);
  }
  const holdsShape = ([name, value]: Attribute) => name === "uri" && value === namespaces.wps;
  if (namespace === namespaces.a && local === "graphicData" && attributes.some(holdsShape)) {
    scopes.shapes++;
    undo.push(() => scopes.shapes--);
  }
  return {
    name: joinName(inShape ? "wps" : (scopes.renamed.get(prefix) ?? prefix), local),
    attributes,
  };
}

/** Takes in a tag's declarations, and answers its attributes with those as the result needs them. */
function declare(attributes: Attribute[], scopes: Scopes, undo: OpenElement["undo"]): Attribute[] {
  const unusual: [attribute: Attribute, prefix: string, canonical: string][] = [];
  for (const attribute of attributes.filter(([name]) => isDeclaration(name))) {
    const prefix = attribute[0].slice("xmlns:".length);
    const uri = mapStrictNamespace(attribute[1]);
    const canonical = CANONICAL_PREFIXES.get(uri) ?? prefix;
    attribute[1] = uri;
    scopes.declared.bind(prefix, uri, undo);
    // A prefix that is declared anew no longer means what it did further out.
    scopes.renamed.bind(prefix, prefix, undo);
    if (canonical === prefix) scopes.output.bind(prefix, uri, undo);
    else unusual.push([attribute, prefix, canonical]);
  }
  const dropped = new Set<Attribute>();
  for (const [attribute, prefix, canonical] of unusual) {
    const uri = attribute[1];
    const bound = scopes.output.get(canonical);
    if (bound !== undefined && bound !== uri) {
      scopes.output.bind(prefix, uri, undo);
      continue;
    }
    scopes.renamed.bind(prefix, canonical, undo);
    scopes.output.bind(canonical, uri, undo);
    if (bound !== undefined) {
      if (prefix) dropped.add(attribute);
    } else if (prefix) attribute[0] = `xmlns:${canonical}`;
    else attributes.push([`xmlns:${canonical}`, uri]);
  }
  return attributes.filter(attribute => !dropped.has(attribute));
}

function rewriteAttribute(
  [name, value]: Attribute,
  elementNamespace: string | undefined,
  element: string,
  { declared, renamed }: Scopes,
): Attribute[] {
  const [prefix, local] = splitName(name);
  if (elementNamespace === namespaces.w && element === "document" && local === "conformance")
    return [];
  const rename = (prefix: string) => prefix && (renamed.get(prefix) ?? prefix);
  const newName = joinName(rename(prefix), local);
  const namespace = prefix ? declared.get(prefix) : elementNamespace;
  const listsPrefixes = prefix
    ? ["Ignorable", "MustUnderstand"].includes(local)
    : local === "Requires";
  if (namespace === namespaces.mc && listsPrefixes)
    return [[newName, value.trim().split(/\s+/).map(rename).join(" ")]];
  const mapped = mapStrictNamespace(value);
  const isOurs = elementNamespace === namespaces.w && namespace === namespaces.w;
  return [[newName, isOurs ? convertUniversalMeasure(element, local, mapped) : mapped]];
}
