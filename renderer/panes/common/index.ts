/** What the work apps share: reading from a server, texts with blanks, and the pieces that their screens are made of. */
import "./panes.css";

export { DateField, datesAreWhole } from "./date-field.tsx";
export { KeptMap, keptFor, useKept } from "./kept.ts";
export { Card, ConfirmDialog, Form, Loading, Problem, Stat, TabbedPane } from "./pieces.tsx";
export { isStillSignedIn, sameUser } from "./same-user.ts";
export { type Sending, sendOnce } from "./sendings.ts";
export { useBusy } from "./use-busy.ts";
export { useRead } from "./use-read.ts";
export { useText } from "./use-text.ts";
export { useTyped } from "./use-typed.ts";
