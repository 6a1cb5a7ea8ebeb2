import { isFileLink } from "../../../main/common/allowed-url.ts";
import { worded } from "../../../main/common/failures.ts";
import { texts } from "./texts.ts";

const isAddress = (text: string) => /^(?:https?:\/\/|mailto:)/i.test(text);

/** A file of this computer, and none on a server: `bai.docx`, but not `moet.gov.vn/bai.docx`. */
const isPath = (text: string) =>
  /^(?:\/|file:|[a-z]:\/)|\\/i.test(text) ||
  (!isAddress(text) && isFileLink(text) && !/^[^/]+\.[^/.]+\//.test(text));

/** What people type for the address of a page or a person, as one. Fails for what is none, such as a file's path. */
export function webAddressOf(typed: string): string {
  const text = typed.trim();
  const address = isAddress(text)
    ? text
    : /^[^\s/:@]+@[^\s/]+$/.test(text)
      ? `mailto:${text}`
      : `https://${text}`;
  if (isPath(text) || !URL.canParse(address) || /\s/.test(text.split("/")[0] ?? ""))
    throw worded(texts.badAddress);
  return new URL(address).href;
}
