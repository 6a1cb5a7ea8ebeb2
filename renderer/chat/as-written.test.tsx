// @vitest-environment jsdom
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { AsWritten } from "./as-written.tsx";

function TooDeep(): never {
  throw new RangeError("Maximum call stack size exceeded");
}

test("an answer that cannot be drawn leaves the page and its own words in sight", () => {
  const place = document.createElement("div");
  const page = (
    <>
      <AsWritten text="&gt; Chào ">
        <TooDeep />
      </AsWritten>
      cô Lan
    </>
  );
  // flushSync has the throw and the fallback done before the next line reads the page. The empty
  // onCaughtError replaces React's own logging of the caught error.
  flushSync(() => createRoot(place, { onCaughtError() {} }).render(page));
  // JSX decodes the entity in the text attribute, hence the plain sign here; the last words come
  // from outside the boundary.
  expect(place.textContent).toBe("> Chào cô Lan");
});
