import type { ConversationCache } from "../../bridge/records/index.ts";

/*
 * The cache crosses to the main process as the bytes of its file. After a school year these are many megabytes,
 * written twice a turn, so each message is encoded once and neither process walks through the whole record.
 */

const encoder = new TextEncoder();
const comma = encoder.encode(",");
const encoded = new WeakMap<object, Uint8Array>();

function encodeOnce(value: object): Uint8Array {
  const known = encoded.get(value);
  if (known) return known;
  const bytes = encoder.encode(JSON.stringify(value));
  encoded.set(value, bytes);
  return bytes;
}

/** The JSON text of the cache, as the bytes of its file. */
export function encodeCache(cache: ConversationCache): Uint8Array {
  const parts: Uint8Array[] = [];
  const text = (value: string) => void parts.push(encoder.encode(value));
  const { conversations, messagesByConv, appsVisible, model } = cache;
  text(`{"conversations":${JSON.stringify(conversations)},"messagesByConv":{`);
  for (const [index, [id, messages]] of Object.entries(messagesByConv).entries()) {
    text(`${index ? "," : ""}${JSON.stringify(id)}:[`);
    for (const [place, message] of messages.entries()) {
      if (place) parts.push(comma);
      parts.push(encodeOnce(message));
    }
    text("]");
  }
  text(`},"appsVisible":${JSON.stringify(appsVisible)},"model":${JSON.stringify(model)}}`);
  return joined(parts);
}

/** What the file holds; nothing when it cannot be read. */
export function decodeCache(file: Uint8Array): Partial<ConversationCache> {
  try {
    return JSON.parse(new TextDecoder().decode(file)) ?? {};
  } catch {
    return {};
  }
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
