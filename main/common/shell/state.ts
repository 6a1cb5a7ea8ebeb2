import type { Window } from "../../../platform/index.ts";
import type { DocumentTabs } from "./document-tabs.ts";
import type { TopicService } from "./topic-service.ts";

/** What the shell's parts share while the application runs. Nothing of it outlives the process. */
export const shell: {
  mainWindow?: Window | undefined;
  /** The document tabs of the main window. */
  tabs?: DocumentTabs | undefined;
  /** A document has the whole window, to be shown to others. */
  isPresenting?: boolean;
  /** Absent while it starts and after it failed: the chat then runs without topics. */
  topicService?: TopicService | undefined;
  /** Whether an open document only shows its file: what its user changes belongs in another one. */
  isForReading?: ((path: string) => Promise<boolean>) | undefined;
} = {};
