/*
 * Mounts the workspace as the whole page of this module.
 */
import { mountPage } from "../common/index.ts";
import "./view.css";
import { Workspace } from "./workspace.tsx";

mountPage(<Workspace />);
