/** What the settings part says. A document without one reads as the empty text. */
import type {
  DocxProtection,
  DocxSettings,
  DocxWriteProtection,
  PasswordHash,
} from "../model/index.ts";
import { mapStrictNamespace, namespaceDeclarations, namespaces } from "../package/namespaces.ts";
import { firstTag, rawAttribute, rawFlagOn, rawIntAttribute, tagsOf } from "../xml/raw.ts";
import { defined, flag, isTrue, notEmpty, notNegative } from "../xml/values.ts";

/**
 * The caller spreads this result into the model, and also uses balanceDbcsSpacing to decide
 * whether the spacing of the text read is widened.
 */
export function readDocxSettings(xml: string): DocxSettings {
  return defined({
    autoHyphenation: flag(rawFlagOn(xml, "w:autoHyphenation")),
    defaultTabStopTwips: rawIntAttribute(firstTag(xml, "w:defaultTabStop"), "w:val"),
    balanceDbcsSpacing: flag(rawFlagOn(xml, "w:balanceSingleByteDoubleByteWidth")),
  });
}

/**
 * Many settings share this tag and differ in w:name, so the first tag will not do. A document
 * without the setting gives 0.
 */
export function readCompatibilityMode(xml: string): number {
  const tag = tagsOf(xml, "w:compatSetting").find(
    tag => rawAttribute(tag, "w:name") === "compatibilityMode",
  );
  return notNegative(rawIntAttribute(tag ?? "", "w:val")) ?? 0;
}

export function readDocumentProtection(xml: string): DocxProtection | null {
  const tag = firstTag(xml, "w:documentProtection");
  const edit = rawAttribute(tag, "w:edit");
  // Any other kind is reported even when it is not enforced, so a caller must look at enforced
  // before it restricts editing.
  if (!edit || edit === "none") return null;
  return { edit, enforced: isTrue(rawAttribute(tag, "w:enforcement")), ...readPasswordHash(tag) };
}

export function readWriteProtection(xml: string): DocxWriteProtection | null {
  const tag = firstTag(xml, "w:writeProtection");
  const recommended = flag(["1", "true", "on"].includes(rawAttribute(tag, "w:recommended") ?? ""));
  const password = readPasswordHash(tag);
  // A recommendation or a hash is enough by itself. A salt or spin count without a hash is not, so
  // a bare tag gives null.
  return recommended || password.hash ? defined({ recommended, ...password }) : null;
}

/**
 * Both kinds of protection write their password with the same attributes, so either tag can be
 * passed.
 */
function readPasswordHash(tag: string): PasswordHash {
  return defined({
    hash: notEmpty(rawAttribute(tag, "w:hash")),
    salt: notEmpty(rawAttribute(tag, "w:salt")),
    spinCount: notNegative(rawIntAttribute(tag, "w:cryptSpinCount")),
    algorithmSid: notNegative(rawIntAttribute(tag, "w:cryptAlgorithmSid")),
  });
}

/** Whether the document asks to be saved without personal information, under whichever prefix it says so. */
export function readRemovePersonalInfo(xml: string): boolean {
  // The prefixes are gathered from the whole text, with Strict namespaces mapped first, so both
  // forms of the namespace count.
  const prefixes = new Set<string>();
  for (const { prefix, uri } of namespaceDeclarations(xml))
    if (mapStrictNamespace(uri) === namespaces.w) prefixes.add(prefix);
  // A tag without a prefix is looked up under the empty one.
  const tag = tagsOf(xml, "(?:[\\w.-]+:)?removePersonalInformation").find(tag =>
    prefixes.has(/^<([\w.-]+):/.exec(tag)?.[1] ?? ""),
  );
  // The element alone means yes. Case is ignored, so "False" switches it off as "false" and "0"
  // do.
  return tag !== undefined && !/^(?:0|false)$/i.test(rawAttribute(tag, "(?:[\\w.-]+:)?val") ?? "");
}
