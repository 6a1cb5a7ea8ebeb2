import { expect } from "vitest";

/** Like `expect.poll`, with the time that a real browser needs on a busy computer. */
export const eventually: typeof expect.poll = (get, options) =>
  expect.poll(get, { timeout: 20_000, ...options });
