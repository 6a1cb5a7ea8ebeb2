import type { Window } from "../../platform/index.ts";
import type { TopicService } from "../assistant/topic-service.ts";
import type { DocumentTabs } from "./document-tabs.ts";

/** What the shell's parts share while the application runs. Nothing of it outlives the process. */
export const shell: {
  mainWindow?: Window;
  /** The document tabs of the main window. */
  tabs?: DocumentTabs;
  /** The main page has finished loading since its window was made. */
  mainPageLoaded: boolean;
  /** A "tavri://" link kept until the page asks for it. */
  pendingDeepLink?: string;
  /** Launch files were opened before the page could be told which screen to show. */
  pendingTelvoRoute: boolean;
  pendingZundaRoute: boolean;
  /** Absent while it starts and after it failed: the chat then runs without topics. */
  topicService?: TopicService;
} = { mainPageLoaded: false, pendingTelvoRoute: false, pendingZundaRoute: false };
