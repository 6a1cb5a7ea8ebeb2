/*
 * Mounts the workspace as the whole page, with its stylesheet loaded.
 */
import { mountPage } from "../common/index.ts";
import "./markdown.css";
import { Workspace } from "./workspace.tsx";

mountPage(<Workspace />);
