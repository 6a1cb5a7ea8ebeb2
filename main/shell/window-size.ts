/** How large the main window opens. Known before anything else of the application is loaded. */
export const mainWindowSize = { width: 1360, height: 880 } as const;
