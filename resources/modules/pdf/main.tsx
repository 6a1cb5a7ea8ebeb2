/*
 * Mounts the workspace as the page, together with its styles.
 */
import { mountPage } from "../common/index.ts";
import "./pdf.css";
import { Workspace } from "./workspace.tsx";

mountPage(<Workspace />);
