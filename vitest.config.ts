import { defineConfig } from "vitest/config";

const elsewhere = ["node_modules", "dist", ".tavri"];
/** A limit ends a test that hangs. It measures nothing, so a busy computer must not reach it. */
const limits = {
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 30_000 } },
};

export default defineConfig({
  test: {
    globalSetup: "tests/temporary-folder.ts",
    projects: [
      {
        test: {
          ...limits,
          name: "units",
          include: ["**/*.test.{ts,tsx}"],
          exclude: [...elsewhere, "tests"],
        },
      },
      {
        // Each file starts the whole application.
        test: {
          ...limits,
          name: "application",
          include: ["tests/**/*.test.ts"],
          setupFiles: "tests/failure-pictures.ts",
          maxWorkers: 2,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
