import type { TurnAttachments } from "./attachments.ts";

/** One piece of a message that holds more than text. */
export type ContentPart =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "image_url"; readonly image_url: { readonly url: string } };
export type MessageContent = string | readonly ContentPart[];

/** The question with its attachments, as the model reads it. */
export function buildUserContent(
  question: string,
  { tepVanBan, anhDinhKem, ghiChu }: TurnAttachments,
): MessageContent {
  const files = tepVanBan.map(
    ({ ten, noiDung }) => `\n\n---\n[Nội dung tệp đính kèm: ${ten}]\n${noiDung}`,
  );
  const text = question + files.join("") + notesText(ghiChu);
  if (!anhDinhKem.length) return text;
  return [
    { type: "text", text },
    ...anhDinhKem.map(
      ({ base64, mime }): ContentPart => ({
        type: "image_url",
        image_url: { url: `data:${mime};base64,${base64}` },
      }),
    ),
  ];
}

/** What later questions remember of this one: no file contents, no pictures. */
export function rememberedQuestion(question: string, { ghiChu }: TurnAttachments): string {
  return question + notesText(ghiChu);
}

function notesText(notes: readonly string[]): string {
  if (!notes.length) return "";
  const lines = notes.map(note => `\n- ${note}`).join("");
  return `\n\n[Lưu ý tệp đính kèm — báo lại người dùng]${lines}`;
}

/** The text parts of a message. */
export function textOfContent(content: MessageContent): string {
  if (typeof content === "string") return content;
  return content.map(part => (part.type === "text" ? part.text : "")).join("");
}
