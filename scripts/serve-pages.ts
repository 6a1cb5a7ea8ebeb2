import { join } from "node:path";
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { createServer, defaultClientConditions } from "vite";
import { modulePages } from "../main/module-pages.ts";
import { buildPages } from "./build.ts";
import { pages } from "./pages.ts";

/** Which setting puts a page's development server in the place of its built files. */
const settings: Readonly<Record<string, string>> = {
  main: "TAVRI_RENDERER_URL",
  ...Object.fromEntries(
    Object.values(modulePages).map(([folder, setting]) => [`modules/${folder}`, setting]),
  ),
};

/** Live changes come as scripts and styles in the text, which the built pages forbid. */
const withoutContentPolicy = {
  name: "without-content-policy",
  transformIndexHtml: (html: string) =>
    html.replace(/<meta\s+http-equiv="Content-Security-Policy"[^>]*>/, ""),
};

/** Serves the pages so that a change shows at once. Gives the settings that point the application there. */
export async function servePages(): Promise<Record<string, string>> {
  await buildPages({ stale: true });
  const top = fileURLToPath(new URL("..", import.meta.url));
  const addresses: Record<string, string> = {};
  for (const { name, root } of pages) {
    const setting = settings[name];
    if (!setting) continue;
    const server = await createServer({
      configFile: false,
      root: join(top, root),
      // In a common one the servers replace each other's packages, and pages stay blank.
      cacheDir: join(top, "node_modules", ".vite", name),
      plugins: [react(), withoutContentPolicy],
      resolve: { conditions: ["worker", ...defaultClientConditions] },
      server: { host: "127.0.0.1", port: 0 },
      logLevel: "warn",
    });
    await server.listen();
    const [address] = server.resolvedUrls?.local ?? [];
    if (address) addresses[setting] = address;
  }
  return addresses;
}
