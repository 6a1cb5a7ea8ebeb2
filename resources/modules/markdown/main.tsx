import { createRoot } from "react-dom/client";
import "../../../ui/controls.css";
import "./markdown.css";
import { language } from "./texts.ts";
import { Workspace } from "./workspace.tsx";

document.documentElement.lang = language;
const root = document.getElementById("root");
if (root) createRoot(root).render(<Workspace />);
