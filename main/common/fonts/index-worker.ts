import { parentPort } from "node:worker_threads";
import { buildFontIndex, fontFolders } from "./build-index.ts";

parentPort?.postMessage(buildFontIndex(fontFolders()));
