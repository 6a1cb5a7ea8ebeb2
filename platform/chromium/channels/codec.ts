/**
 * Turns values into WebSocket messages and back, as structured copies: one JSON text, then the byte arrays it
 * holds as messages of their own, so that they are never copied into a text.
 *
 * The function is also sent to pages as source text: it must not use anything from outside itself.
 */
export function makeCodec() {
  type Tagged = { $: string; v?: unknown };

  /** What JSON cannot say becomes {$: kind, v: value}; everything else stays the very same object. */
  function mark(value: unknown, parts: Uint8Array[]): unknown {
    if (value === null) return null;
    switch (typeof value) {
      case "string":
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
        return markObject(value, parts);
      default:
        throw new TypeError(`A ${typeof value} cannot be sent through a channel.`);
    }
  }

  function markObject(value: object, parts: Uint8Array[]): unknown {
    if (Array.isArray(value)) {
      let marked: unknown[] | undefined;
      for (let i = 0; i < value.length; i++) {
        const item = mark(value[i], parts);
        if (marked) marked[i] = item;
        else if (item !== value[i]) {
          marked = value.slice(0, i);
          marked[i] = item;
        }
      }
      return marked ?? value;
    }
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
      const kind = Object.prototype.toString.call(value).slice(8, -1);
      if (!["Uint8Array", "Uint8ClampedArray", "ArrayBuffer", "DataView"].includes(kind)) {
        throw new TypeError(`A ${kind} cannot be sent through a channel: send its bytes.`);
      }
      parts.push(
        ArrayBuffer.isView(value)
          ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
          : new Uint8Array(value),
      );
      return { $: "bytes", v: parts.length - 1 };
    }
    if (value instanceof Date) return { $: "date", v: value.getTime() };
    if (value instanceof Map) return { $: "map", v: mark([...value], parts) };
    if (value instanceof Set) return { $: "set", v: mark([...value], parts) };
    if (value instanceof Error) return { $: "error", v: value.message };

    const record = value as Record<string, unknown>;
    let marked: [string, unknown][] | undefined;
    const keys = Object.keys(record);
    for (let i = 0; i < keys.length; i++) {
      const key = keys[i] as string;
      const item = mark(record[key], parts);
      if (!marked && item !== record[key]) {
        marked = keys.slice(0, i).map(earlier => [earlier, record[earlier]]);
      }
      marked?.push([key, item]);
    }
    const plain = marked ? Object.fromEntries(marked) : record;
    return "$" in record ? { $: "record", v: plain } : plain;
  }

  /** Works in place: the tree comes fresh from the JSON reader. */
  function revive(value: unknown, parts: Uint8Array[]): unknown {
    if (typeof value !== "object" || value === null) return value;
    if ("$" in value) return reviveTagged(value as Tagged, parts);
    const record = value as Record<string, unknown>;
    for (const key of Object.keys(record)) record[key] = revive(record[key], parts);
    return value;
  }

  function reviveTagged({ $: kind, v }: Tagged, parts: Uint8Array[]): unknown {
    switch (kind) {
      case "undefined":
        return undefined;
      case "number":
        return Number(v);
      case "bigint":
        return BigInt(v as string);
      case "bytes":
        return parts[v as number];
      case "date":
        return new Date(v as number);
      case "map":
        return new Map(revive(v, parts) as [unknown, unknown][]);
      case "set":
        return new Set(revive(v, parts) as unknown[]);
      case "error":
        return new Error(v as string);
      case "record": {
        const record = v as Record<string, unknown>;
        for (const key of Object.keys(record)) record[key] = revive(record[key], parts);
        return record;
      }
      default:
        throw new TypeError(`Unknown kind of value: ${kind}`);
    }
  }

  return {
    /** The messages that carry a list of values: a text, then its byte arrays. */
    encode(values: unknown[]): [string, ...Uint8Array[]] {
      const parts: Uint8Array[] = [];
      const marked = mark(values, parts);
      return [JSON.stringify([parts.length, marked !== values, marked]), ...parts];
    },

    /** Takes messages in the order in which they come and hands over each list when it is complete. */
    decoder(deliver: (values: unknown[]) => void): (data: string | Uint8Array) => void {
      let begun: { values: unknown; expected: number } | undefined;
      let parts: Uint8Array[] = [];
      return data => {
        if (typeof data === "string") {
          const [expected, marked, values] = JSON.parse(data);
          if (expected > 0) begun = { values, expected };
          else deliver(marked ? revive(values, []) : values);
        } else if (begun && parts.push(data) === begun.expected) {
          const { values } = begun;
          const complete = parts;
          begun = undefined;
          parts = [];
          deliver(revive(values, complete) as unknown[]);
        }
      };
    },
  };
}

export type Codec = ReturnType<typeof makeCodec>;
