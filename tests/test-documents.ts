/**
 * Imported ahead of the application (`--import`), puts a page of a few lines in the place of every document module.
 * It has unsaved work as soon as somebody types into it.
 */
import { fileURLToPath } from "node:url";
import { send } from "../bridge/define.ts";
import { documentAgentMembers } from "../bridge/document-agent.ts";
import type { DocumentModule } from "../main/common/document-module.ts";
import { bundled } from "../scripts/bundle.ts";

declare module "../bridge/define.ts" {
  interface Sends {
    "test:unsaved": () => void;
  }
}

// Of the application itself, which runs from its bundle.
const { documentModules }: typeof import("../main/modules.ts") = await import(
  bundled("main/modules.ts")
);
const { listen }: typeof import("../main/common/channels.ts") = await import(
  bundled("main/common/channels.ts")
);
const current: typeof import("../platform/current.ts") = await import(
  bundled("platform/current.ts")
);

const members = { agent: documentAgentMembers, test: { unsaved: send("test:unsaved") } };

const page = fileURLToPath(new URL("../resources/modules/test/index.html", import.meta.url));
const unsaved = new Set<number>();

const testModule: Omit<DocumentModule, "kind"> = {
  hasAgent: true,
  configure: () => {},
  register: () => {},
  setDriveBridge: () => {},
  save: () => {},
  createView(path) {
    const view = current.platform.pages.createView({ bridge: { kind: "test-document", members } });
    view.page.loadFile(page, path ? { query: { path } } : {}).catch(() => {});
    return view;
  },
  async confirmClose({ id }, window) {
    if (!unsaved.has(id)) return true;
    const choice = await current.platform.dialogs.message(window, {
      kind: "question",
      message: "Tài liệu chưa được lưu",
      buttons: ["Không lưu", "Hủy"],
      cancelIndex: 1,
    });
    return choice === 0;
  },
};

const kinds = ["docs", "sheets", "slides", "pdf", "markdown", "threed"] as const;
documentModules.length = 0;
for (const kind of kinds) documentModules.push({ ...testModule, kind });
// The pages of all kinds share one channel.
const [first] = documentModules;
if (first) first.register = () => void listen("test:unsaved", ({ id }) => void unsaved.add(id));
