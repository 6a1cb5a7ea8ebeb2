/** The main window's page over an example of the main process, for a browser that runs without the application. */
import { signedOut } from "../../bridge/signed-out.ts";
import type { TestBridge } from "./bridge.ts";
import { exampleBridge } from "./example.ts";

const scope = globalThis as {
  tavri?: unknown;
  testBridge?: TestBridge;
  /** Set by a test before the page loads, to change the answers of its start-up. */
  prepare?: (bridge: TestBridge) => void;
};
const bridge = exampleBridge(location.search.includes("signed-out") ? signedOut : undefined);
scope.testBridge = bridge;
scope.tavri = bridge.tavri;
scope.prepare?.(bridge);

await import("../main.tsx");
