/** The files that come with a question: pictures as they are, of all others the beginning of their text. */

import { z } from "zod";
import type { AiChatMessage, AiImage } from "../../../../bridge/records/ai.ts";
import type { DocAgentAsk } from "../../../../bridge/records/chat.ts";
import { errorOf } from "../../../../main/common/failures.ts";
import { type AgentTool, agentTool } from "./definition.ts";
import { host } from "./host.ts";
import { texts } from "./texts.ts";

type Attachment = DocAgentAsk["attachments"][number];

const SLICE_CHARS = 24_000;

/** The question as the model gets it. Of a file that cannot be read it gets the reason, to pass it on. */
export async function questionOf({ text, attachments }: DocAgentAsk): Promise<AiChatMessage> {
  const images: AiImage[] = [];
  const parts = [text];
  for (const file of attachments) {
    const content = await contentOf(file).catch(({ message }) => `[Not readable: ${message}]`);
    if (typeof content !== "string") images.push(content);
    const shown = typeof content === "string" ? content : "[The attached picture.]";
    parts.push(`<attachment name=${JSON.stringify(file.name)}>\n${shown}\n</attachment>`);
  }
  return { role: "user", text: parts.join("\n\n"), images };
}

/** The tool by which the model reads on in these files. */
export function attachmentTools(files: readonly Attachment[]): AgentTool[] {
  const tool = agentTool({
    name: "read_attachment",
    label: texts.readAttachment,
    description: `Reads the text of an attached file, from a character on: ${files.map(file => file.name).join(", ")}`,
    input: z.object({ name: z.string(), offset: z.number().min(0).default(0) }),
    run({ name, offset }) {
      const file = files.findLast(candidate => candidate.name === name);
      if (!file) throw new Error(`No file ${name} is attached.`);
      return sliceOf(file, offset);
    },
  });
  return files.length ? [tool] : [];
}

async function contentOf(file: Attachment): Promise<string | AiImage> {
  if (!/\.(png|jpe?g|gif|webp)$/i.test(file.path)) return sliceOf(file, 0);
  const picture = await host.attachments.readImage(file.path);
  if (!picture.ok) throw errorOf(picture);
  return { mime: picture.mime, base64: picture.base64 };
}

async function sliceOf({ path }: Attachment, offset: number): Promise<string> {
  const slice = await host.attachments.read(path, offset, SLICE_CHARS);
  if (!slice.ok) throw errorOf(slice);
  const end = slice.offset + slice.text.length;
  if (end >= slice.totalChars) return slice.text;
  return `${slice.text}\n[Up to character ${end} of ${slice.totalChars}. read_attachment reads on.]`;
}
