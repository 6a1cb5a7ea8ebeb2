/** A test that fails leaves a picture of each application that runs. */
import { afterEach } from "vitest";
import { runningApplications } from "./application.ts";

afterEach(async ({ task }) => {
  if (task.result?.state !== "fail") return;
  await Promise.allSettled(
    [...runningApplications].map((app, i) =>
      app.screenshot(i ? `${task.name} (${i + 1})` : task.name),
    ),
  );
});
