/**
 * The slides page. The host holds the deck and answers with scenes; the page draws them and asks for changes.
 *
 * `deck` is what the page knows and how it asks, `drawing` shows scenes, `editor` lays out the tab around the `canvas`
 * and its `text`, `commands` lists all that can be done, `show` presents, `agent` and `cowork` let others in.
 */
import { mountPage } from "../common/index.ts";
import { Workspace } from "./editor/workspace.tsx";
import { Audience } from "./show/audience.tsx";

const isAudience = new URLSearchParams(location.search).get("mode") === "audience";
mountPage(isAudience ? <Audience /> : <Workspace />);
