/*
 * Mounts the Start component as the page, with its styles loaded.
 */
import { mountPage } from "../common/index.ts";
import { Start } from "./file/start.tsx";
import "./sheets.css";

mountPage(<Start />);
