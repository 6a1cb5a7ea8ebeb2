/** The Drive pane: the user's files on the Drive site, to browse, upload, share and open. */
import { DriveShell } from "./shell.tsx";
import { DriveProvider } from "./state.tsx";

export default function DrivePane() {
  return (
    <DriveProvider>
      <DriveShell />
    </DriveProvider>
  );
}
