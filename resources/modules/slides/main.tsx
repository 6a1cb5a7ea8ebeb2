/**
 * The slides page. The host holds the deck and answers with scenes; the page draws them and asks for changes.
 *
 * `deck` is what the page knows and how it asks, `drawing` shows scenes, `editor` lays out the tab around the `canvas`
 * and its `text`, `commands` lists all that can be done, `show` presents, `agent` and `cowork` let others in.
 */
import "./deck/first-request.ts";
import { mountPage } from "../common/index.ts";
import { openDeck } from "./deck/file.ts";
import { isAudience } from "./deck/first-request.ts";
import { Workspace } from "./editor/workspace.tsx";
import { Audience } from "./show/audience.tsx";

mountPage(isAudience ? <Audience /> : <Workspace opening={openDeck()} />);
