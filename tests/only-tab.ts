/** For tests that keep one document open at a time, and end and start the application under it. */
import type { Frame } from "playwright-core";
import type { MainBridge } from "../bridge/main.ts";
import type { DocumentKind } from "../bridge/records/documents.ts";
import { type RunningApplication, until } from "./application.ts";

declare const tavri: MainBridge;

/** The page of the document, brought into view once its tab is there. */
export async function showOnlyTab(app: RunningApplication, kind: DocumentKind): Promise<Frame> {
  await until(
    async () => (await app.documentTabs())[0],
    () => "No tab has opened.",
  );
  await app.showTab(kind);
  return app.frame(kind);
}

/** Resolves when its page is gone. `answer` is the button to press in the question about unsaved work. */
export async function closeOnlyTab(app: RunningApplication, answer?: string): Promise<void> {
  const [tab] = await app.documentTabs();
  if (!tab) throw new Error("No tab is open.");
  await Promise.all([
    app.page.evaluate(id => tavri.docTabs.close(id), tab.id),
    answer && app.window.getByRole("button", { name: answer, exact: true }).click(),
  ]);
  await until(
    () => !app.window.frames().some(frame => frame.url().startsWith(`http://${tab.kind}-`)),
    () => "The page of the closed tab is still there.",
  );
}
