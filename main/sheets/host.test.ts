import { readFileSync } from "node:fs";
import { join, relative } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { screenSources } from "./pictures.ts";
import { startHost, type TestHost } from "./testing.ts";

/**
 * Assigned before each test, so it can't be read while the tests are still being declared.
 */
let host: TestHost;
let ask: ReturnType<TestHost["tab"]>["ask"];
beforeEach(() => {
  host = startHost();
  ({ ask } = host.tab());
});

test("only links to the web open outside", async () => {
  // Another scheme, a mail address and a name without a scheme are all refused.
  for (const url of ["file:///etc/passwd", "mailto:a@b.vn", "truong.vn"])
    await expect(ask("shell:open-external", url)).rejects.toThrow("Only http(s) links");
  await ask("shell:open-external", "https://truong.vn/");
  expect(host.platform.system.opened).toEqual(["https://truong.vn/"]);
});

test("a PDF gets the page's own footer and no header of the browser's, and is shown", async () => {
  const { app, dialogs, pages, system } = host.platform;
  const margins = { top: 1, bottom: 1, left: 0, right: 0 };
  const layout = { landscape: true, margins, scale: 0.8 };
  const request = { ...layout, fileName: "6A.pdf", html: "<p>", pageSize: "A4" } as const;
  // The message has to begin with the path of the faulty field, as firstComplaint joins it.
  await expect(ask("workbook:export-pdf", { ...request, scale: 3 })).rejects.toThrow(/^scale: /);

  const path = join(app.folder("desktop"), "6A.pdf");
  // One answer for each dialog, in order: the first cancels, the other two choose the same file.
  dialogs.choices.push(undefined, path, path);
  expect(await ask("workbook:export-pdf", request)).toEqual({ canceled: true });
  await ask("workbook:export-pdf", request);
  await ask("workbook:export-pdf", { ...request, footerTemplate: "1" });
  const options = { ...layout, paper: "A4", backgrounds: true };
  // Three valid requests but two prints, since the canceled one never gets that far. The blank
  // header comes only with a footer.
  expect(pages.printed.map(print => print.options)).toEqual([
    options,
    { ...options, header: "<span></span>", footer: "1" },
  ]);
  // Latin-1 maps each byte to one character, so binary content can be matched.
  expect(readFileSync(path, "latin1")).toMatch(/^%PDF/);
  expect(system.shownInFolder).toEqual([path, path]);
});

test("a picture is known by its first bytes, and may be named from the home folder", async () => {
  // These bytes start a JPEG, so the expected type contradicts the name on purpose.
  const path = await host.file("photo.png", Buffer.from("ffd8ffe0", "hex"));
  const typed = `~/${relative(host.platform.app.folder("home"), path)}`;
  expect(await ask("shell:read-local-image", { path: typed })).toEqual({
    mediaType: "image/jpeg",
    base64: "/9j/4A==",
  });
});

// The files are made by functions because the host does not exist yet when this table is built.
// The large one is a single byte over the limit and starts like a GIF, so that its size alone is
// at fault.
test.each([
  ["must be absolute", async () => "photo.png"],
  ["not found: ~/none.png", async () => "~/none.png"],
  ["exceeds 20MB", () => host.file("large.gif", "GIF8".padEnd(20 * 1024 ** 2 + 1))],
  ["not a PNG/JPEG/GIF", () => host.file("photo.png", "RIFF0000WEBP")],
])("a picture is refused: %s", async (reason, file) => {
  await expect(ask("shell:read-local-image", { path: await file() })).rejects.toThrow(reason);
});

test("a screen is captured with the pixels of the largest display, within bounds", async () => {
  const { screens } = host.platform;
  const bounds = { x: 0, y: 0, width: 2560, height: 1600 };
  // At scale 2 this display has 5120 by 3200 pixels. The width is cut to 4096 while the height
  // stays, as the capture below expects.
  screens.others.push({ ...(await screens.primary()), bounds, scaleFactor: 2 });
  const capture = vi.spyOn(screens, "capture");
  const { sources } = await ask("sheets:capture-screen-sources");
  expect(sources).toEqual([{ id: "screen:1", name: "Screen 1", kind: "screen", thumbnail: "" }]);
  expect(await ask("sheets:capture-screen-source", { id: "screen:1" })).toHaveProperty("base64");
  expect(capture).toHaveBeenCalledWith("screen:1", 4096, 3200);
  // An id that matches no source gives null, not an error.
  expect(await ask("sheets:capture-screen-source", { id: "window:9" })).toBeNull();
});

test("macOS shows no screen that its user has refused, also during the look that asks", async () => {
  const { screens } = host.platform;
  const statusAfter = async (before: typeof screens.answer, after: typeof screens.answer) => {
    screens.answer = before;
    // The look itself changes the answer, as when the user replies to the system's question during
    // it.
    vi.spyOn(screens, "sources").mockImplementation(async () => {
      screens.answer = after;
      return [];
    });
    return (await screenSources("darwin")).status;
  };
  expect(await statusAfter("granted", "granted")).toBe("ok");
  expect(await statusAfter("not-determined", "granted")).toBe("ok");
  expect(await statusAfter("not-determined", "denied")).toBe("denied");
  // A refusal from before the look stands, even if the answer changes meanwhile.
  expect(await statusAfter("denied", "granted")).toBe("denied");
});
