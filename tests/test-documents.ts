/**
 * Imported ahead of the application (`--import`), gives every kind of document that has no module yet a page of a
 * few lines, which has unsaved work as soon as somebody types into it.
 */
import { fileURLToPath } from "node:url";
import { type BridgeObject, send } from "../bridge/define.ts";
import { documentAgentMembers } from "../bridge/document-agent.ts";
import { listen } from "../main/common/channels.ts";
import type { DocumentModule } from "../main/common/document-module.ts";
import { documentModules, moduleFor } from "../main/modules.ts";
import { platform } from "../platform/current.ts";

declare module "../bridge/define.ts" {
  interface Sends {
    "test:unsaved": () => void;
  }
}

const members = { agent: documentAgentMembers, test: { unsaved: send("test:unsaved") } };
export type TestDocumentBridge = BridgeObject<typeof members>;

const page = fileURLToPath(new URL("../resources/modules/test/index.html", import.meta.url));
const unsaved = new Set<number>();

const testModule: Omit<DocumentModule, "kind"> = {
  configure: () => {},
  register: () => {},
  setDriveBridge: () => {},
  createView(path) {
    const view = platform.pages.createView({ bridge: { kind: "test-document", members } });
    view.page.loadFile(page, path ? { query: { path } } : {}).catch(() => {});
    return view;
  },
  async confirmClose({ id }, window) {
    if (!unsaved.has(id)) return true;
    const choice = await platform.dialogs.message(window, {
      kind: "question",
      message: "Tài liệu chưa được lưu",
      buttons: ["Không lưu", "Hủy"],
      cancelIndex: 1,
    });
    return choice === 0;
  },
};

const kinds = ["docs", "sheets", "slides", "pdf", "markdown", "threed"] as const;
const missing = kinds.filter(kind => !moduleFor(kind));
for (const kind of missing) documentModules.push({ ...testModule, kind });
const [first] = documentModules.slice(-missing.length);
// The pages of all kinds share one channel.
if (first) first.register = () => void listen("test:unsaved", ({ id }) => void unsaved.add(id));
