/*
 * Runs the codec without a browser: what `encode` gives is fed straight to a decoder, and message
 * lengths show how much would travel. Encoder and decoder each remember pictures, so messages must
 * be taken in the order they were made.
 */
import { expect, test } from "vitest";
import { makeCodec } from "./codec.ts";

test("a picture travels once on a connection, and a message that fails does not count", () => {
  const { encode, decoder } = makeCodec();
  const [one, other] = ["A", "B"].map(letter => `data:image/png;base64,${letter.repeat(10_000)}`);
  const sent = new Map<string, number>();
  const got: unknown[] = [];
  const take = decoder(values => got.push(values));
  const thousandsFor = (...values: unknown[]) => {
    const messages = encode(values, sent);
    for (const message of messages) take(message);
    return Math.floor(messages.reduce((sum, { length }) => sum + length, 0) / 1000);
  };
  // `other` is marked before the function throws. Were it noted as sent, the second call below
  // would cost 0 instead of 10.
  expect(() => thousandsFor(other, () => {})).toThrow();
  expect([thousandsFor(one, { one }), thousandsFor(other, one), thousandsFor([other])]).toEqual([
    10, 10, 0,
  ]);
  // Numbering starts again at 0; the decoder follows by dropping its pictures from that number on.
  sent.clear();
  expect([thousandsFor(other), thousandsFor(one, other)]).toEqual([10, 10]);
  expect(got).toEqual([[one, { one }], [other, one], [[other]], [other], [one, other]]);
});

test("a long list arrives whole, in messages that are short each", () => {
  const { encode, decoder } = makeCodec();
  // At 2000 items a piece this makes 26 pieces, the last with a single item.
  const cells = Array.from({ length: 50_001 }, (_, row) => ({ row, value: [row] }));
  const values = ["reply", { cells, bytes: new Uint8Array([7]), none: undefined }, [cells]];
  const messages = encode(values);
  const got: unknown[] = [];
  const take = decoder(all => got.push(all));
  for (const message of messages) take(message);
  expect(Math.max(...messages.map(({ length }) => length))).toBeLessThan(100_000);
  expect(got).toEqual([values]);
});
