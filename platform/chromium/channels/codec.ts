/**
 * Turns values into WebSocket messages and back, as structured copies: one JSON text, then the byte arrays it
 * holds as messages of their own, so that they are never copied into a text. A picture's data URL travels like
 * bytes, and only once on a connection: the scenes of a deck name the same photos again and again. A long list follows
 * in pieces, between which a page can draw.
 *
 * The function is also sent to pages as source text: it must not use anything from outside itself.
 */
export function makeCodec() {
  type Tagged = { $: string; v?: unknown };

  /** The pictures that the other side holds, by their numbers there. */
  type Sent = Map<string, number>;
  /** `fresh` are the pictures among the parts. */
  type Outgoing = { parts: (Uint8Array | string)[]; sent?: Sent; fresh: Sent };
  type Incoming = { parts: (Uint8Array | unknown[])[]; pictures: string[] };

  /** In characters. Beyond the second, both sides begin anew. */
  const [shortestPicture, mostRemembered] = [4096, 400_000_000];
  /** In items. */
  const longestPiece = 2000;

  function markPicture(url: string, { parts, sent, fresh }: Outgoing): unknown {
    if (!sent || url.length < shortestPicture || !/^data:image\/[\w.+-]+;base64,/.test(url))
      return url;
    const known = sent.get(url) ?? fresh.get(url);
    if (known !== undefined) return { $: "picture", v: [known] };
    const number = sent.size + fresh.size;
    fresh.set(url, number);
    return { $: "picture", v: [number, parts.push(new TextEncoder().encode(url)) - 1] };
  }

  function revivePicture(
    [number, part]: [number, number?],
    { parts, pictures }: Incoming,
  ): unknown {
    if (part === undefined) return pictures[number];
    pictures.splice(number, pictures.length, new TextDecoder().decode(parts[part] as Uint8Array));
    return pictures[number];
  }

  /** What JSON cannot say becomes {$: kind, v: value}; everything else stays the very same object. */
  function mark(value: unknown, out: Outgoing): unknown {
    if (value === null) return null;
    switch (typeof value) {
      case "string":
        return markPicture(value, out);
      case "boolean":
        return value;
      case "number":
        return Number.isFinite(value) && !Object.is(value, -0)
          ? value
          : { $: "number", v: Object.is(value, -0) ? "-0" : String(value) };
      case "undefined":
        return { $: "undefined" };
      case "bigint":
        return { $: "bigint", v: String(value) };
      case "object":
        return markObject(value, out);
      default:
        throw new TypeError(`A ${typeof value} cannot be sent through a channel.`);
    }
  }

  function markLongList(list: unknown[], { parts }: Outgoing): unknown {
    const first = parts.length;
    for (let start = 0; start < list.length; start += longestPiece)
      parts.push(JSON.stringify(list.slice(start, start + longestPiece)));
    return { $: "list", v: [first, parts.length] };
  }

  function markObject(value: object, out: Outgoing): unknown {
    if (Array.isArray(value)) {
      let marked: unknown[] | undefined;
      for (let i = 0; i < value.length; i++) {
        const item = mark(value[i], out);
        if (marked) marked[i] = item;
        else if (item !== value[i]) {
          marked = value.slice(0, i);
          marked[i] = item;
        }
      }
      return marked ?? (value.length > longestPiece ? markLongList(value, out) : value);
    }
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
      const kind = Object.prototype.toString.call(value).slice(8, -1);
      if (!["Uint8Array", "Uint8ClampedArray", "ArrayBuffer", "DataView"].includes(kind)) {
        throw new TypeError(`A ${kind} cannot be sent through a channel: send its bytes.`);
      }
      out.parts.push(
        ArrayBuffer.isView(value)
          ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
          : new Uint8Array(value),
      );
      return { $: "bytes", v: out.parts.length - 1 };
    }
    if (value instanceof Date) return { $: "date", v: value.getTime() };
    if (value instanceof Map) return { $: "map", v: mark([...value], out) };
    if (value instanceof Set) return { $: "set", v: mark([...value], out) };
    if (value instanceof Error) return { $: "error", v: value.message };

    const record = value as Record<string, unknown>;
    let marked: [string, unknown][] | undefined;
    const keys = Object.keys(record);
    for (let i = 0; i < keys.length; i++) {
      const key = keys[i] as string;
      const item = mark(record[key], out);
      if (!marked && item !== record[key]) {
        marked = keys.slice(0, i).map(earlier => [earlier, record[earlier]]);
      }
      marked?.push([key, item]);
    }
    const plain = marked ? Object.fromEntries(marked) : record;
    return "$" in record ? { $: "record", v: plain } : plain;
  }

  /** Works in place: the tree comes fresh from the JSON reader. */
  function revive(value: unknown, got: Incoming): unknown {
    if (typeof value !== "object" || value === null) return value;
    if ("$" in value) return reviveTagged(value as Tagged, got);
    const record = value as Record<string, unknown>;
    for (const key of Object.keys(record)) record[key] = revive(record[key], got);
    return value;
  }

  function reviveTagged({ $: kind, v }: Tagged, got: Incoming): unknown {
    switch (kind) {
      case "undefined":
        return undefined;
      case "number":
        return Number(v);
      case "bigint":
        return BigInt(v as string);
      case "bytes":
        return got.parts[v as number];
      case "list":
        return got.parts.slice(...(v as [number, number])).flat();
      case "picture":
        return revivePicture(v as [number, number?], got);
      case "date":
        return new Date(v as number);
      case "map":
        return new Map(revive(v, got) as [unknown, unknown][]);
      case "set":
        return new Set(revive(v, got) as unknown[]);
      case "error":
        return new Error(v as string);
      case "record": {
        const record = v as Record<string, unknown>;
        for (const key of Object.keys(record)) record[key] = revive(record[key], got);
        return record;
      }
      default:
        throw new TypeError(`Unknown kind of value: ${kind}`);
    }
  }

  return {
    /** The messages that carry a list of values: a text, then its parts. `sent` is the connection's memory. */
    encode(values: unknown[], sent?: Sent): [string, ...Outgoing["parts"]] {
      if (sent && sent.keys().reduce((sum, url) => sum + url.length, 0) > mostRemembered)
        sent.clear();
      const parts: Outgoing["parts"] = [];
      const fresh: Sent = new Map();
      const marked = mark(values, { parts, sent, fresh });
      // Only now: a value that cannot be sent must leave no picture noted as sent.
      for (const [url, number] of fresh) sent?.set(url, number);
      return [JSON.stringify([parts.length, marked !== values, marked]), ...parts];
    },

    /** Takes messages in the order in which they come and hands over each list when it is complete. */
    decoder(deliver: (values: unknown[]) => void): (data: string | Uint8Array) => void {
      let begun: { values: unknown; expected: number } | undefined;
      let parts: Incoming["parts"] = [];
      const pictures: string[] = [];
      return data => {
        const got = typeof data === "string" ? JSON.parse(data) : data;
        if (!begun) {
          const [expected, marked, values] = got;
          if (expected > 0) begun = { values, expected };
          else deliver(marked ? revive(values, { parts, pictures }) : values);
        } else if (parts.push(got) === begun.expected) {
          const { values } = begun;
          const complete = parts;
          begun = undefined;
          parts = [];
          deliver(revive(values, { parts: complete, pictures }) as unknown[]);
        }
      };
    },
  };
}

export type Codec = ReturnType<typeof makeCodec>;
