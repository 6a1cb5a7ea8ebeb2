/*
 * Mounts `Opening` as the page, together with its style sheets.
 */
import "prosemirror-gapcursor/style/gapcursor.css";
import { mountPage } from "../common/index.ts";
import "./docs.css";
import { Opening } from "./file/opening.tsx";
import "./showing/paper.css";

mountPage(<Opening />);
