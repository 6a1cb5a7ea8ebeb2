/*
 * Checks that kept maps come back from the `unsent` file, apart for each user, and that a failed
 * read prevents writing. A fresh store plays a restart of the window, since `keptFor` remembers
 * its maps by store.
 */
import { expect, test, vi } from "vitest";
import { createAppStore } from "../../store/store.ts";
import { testBridge } from "../../testing/bridge.ts";
import { KeptMap, keptFor } from "./kept.ts";

test("what is kept outlives the window, for its own user alone", async () => {
  let file: unknown = null;
  // Copies keep the page from changing the file through a shared object.
  const { tavri } = testBridge({
    "unsent:read": () => structuredClone(file),
    "unsent:write": work => {
      file = structuredClone(work);
    },
  });
  vi.stubGlobal("tavri", tavri);
  const marksOf = keptFor(
    "marks",
    () => new KeptMap<number, string>(),
    mark => mark || undefined,
  );
  const openFor = (user: string) => {
    const store = createAppStore();
    const auth = { loggedIn: true, user, siteUrl: "" } as const;
    store.dispatch({ type: "ready", auth: auth as never });
    return marksOf(store);
  };
  const marks = openFor("lan");
  marks.set(1, "8,5");
  marks.set(2, "");
  await expect.poll(() => file).not.toBeNull();
  openFor("minh").set(1, "3");
  // The file now holds "marks lan" beside "marks minh", because the second store read the first
  // user's entries and wrote them back.
  await expect.poll(() => Object.keys(file as object)).toHaveLength(2);
  const again = openFor("lan");
  // Mark 2 is missing because `revive` turns its empty text into undefined.
  await expect.poll(() => [...again.all()]).toEqual([[1, "8,5"]]);
});

test("what could not be read is not written over", async () => {
  vi.useFakeTimers();
  const write = vi.fn();
  const read = () => Promise.reject(new Error("EBUSY"));
  vi.stubGlobal("tavri", testBridge({ "unsent:read": read, "unsent:write": write }).tavri);
  const store = createAppStore();
  store.dispatch({ type: "ready", auth: { loggedIn: true, user: "lan", siteUrl: "" } as never });
  const marks = keptFor("marks", () => new KeptMap<number, string>())(store);
  await vi.advanceTimersByTimeAsync(1000);
  marks.set(1, "8,5");
  // This is well past the 300 ms debounce, so a write would have shown.
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  expect(write).not.toHaveBeenCalled();
});
