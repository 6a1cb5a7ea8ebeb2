/** The notes site (notes, tasks, check-in, leave, messages). Its credentials never leave the main process. */
import { answer } from "../../common/channels.ts";
import { callNotesMethod } from "./call.ts";
import { connectNotesWithPassword, connectNotesWithSession } from "./connect.ts";
import { deleteNotesConnection, notesStatus } from "./connection.ts";

export { callNotesMethod };

/** Answers the main page's channels to the notes site. Called once, during load. */
export function registerNotesIpc(): void {
  answer("rilla:status", notesStatus);
  answer("rilla:connect", (_page, site) => connectNotesWithPassword(site));
  answer("rilla:vao-bang-phien", connectNotesWithSession);
  answer("rilla:disconnect", () => {
    deleteNotesConnection();
    return { connected: false } as const;
  });
  answer("rilla:call", (_page, call) => callNotesMethod(call));
}
