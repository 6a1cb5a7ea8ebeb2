/*
 * Draws the small icons for files and folders. FileIcon asks `fileIconFor` for a picture and falls
 * back to a drawn outline when there is none, as for a 3D project. The icons are hidden from
 * screen readers, so the text beside them has to carry the meaning.
 */
import { classNames } from "../../ui/index.ts";
import "./file-icon.css";
import { fileIconFor } from "./file-pictures.ts";

export interface FileIconProps {
  /**
   * Looked at first; `kind` matters only when the name gives no known extension. With neither, the
   * outline is drawn.
   */
  ten?: string;
  kind?: string;
  className?: string;
}

/** The picture of a file's type; an empty sheet for the others. */
export function FileIcon({ ten, kind, className }: FileIconProps) {
  const picture = fileIconFor({ ten, kind });
  if (picture) {
    return (
      <img src={picture} alt="" draggable={false} className={classNames("file-icon", className)} />
    );
  }
  // The outline takes the colour of the surrounding text, unlike the pictures, which bring their
  // own.
  return (
    <svg
      aria-hidden="true"
      className={classNames("file-icon", className)}
      viewBox="0 0 18 18"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.1"
      strokeLinejoin="round"
    >
      <path d="M5.25 1.5h5.6l3.65 3.65v9.6a1.5 1.5 0 0 1-1.5 1.5H5.25a1.5 1.5 0 0 1-1.5-1.5V3a1.5 1.5 0 0 1 1.5-1.5zM10.85 1.5v3.65h3.65" />
    </svg>
  );
}

export function FolderIcon({ className }: { className?: string }) {
  return (
    <svg aria-hidden="true" className={classNames("file-icon", className)} viewBox="0 0 24 24">
      <path
        fill="#e0a030"
        d="M2.5 6.25A2.25 2.25 0 0 1 4.75 4h4.1c.6 0 1.17.24 1.6.66L11.8 6h7.45a2.25 2.25 0 0 1 2.25 2.25V9h-19z"
      />
      <path
        fill="#f2bd55"
        d="M2.5 9.25h19v8.5A2.25 2.25 0 0 1 19.25 20H4.75a2.25 2.25 0 0 1-2.25-2.25z"
      />
    </svg>
  );
}
