import { defineConfig } from "vitest/config";

const elsewhere = ["node_modules", "dist", ".tavri"];

export default defineConfig({
  test: {
    globalSetup: "tests/temporary-folder.ts",
    projects: [
      {
        test: {
          name: "units",
          expect: { poll: { timeout: 4000 } },
          include: ["**/*.test.{ts,tsx}"],
          exclude: [...elsewhere, "tests"],
        },
      },
      {
        // Each file starts the whole application.
        test: {
          name: "application",
          include: ["tests/**/*.test.ts"],
          setupFiles: "tests/failure-pictures.ts",
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
