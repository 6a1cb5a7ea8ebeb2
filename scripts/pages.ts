/** The pages of the application. Each is built into a folder of its own that holds everything it needs. */
export const pages = [
  { name: "main", root: "renderer" },
  { name: "shell", root: "platform/chromium/page" },
  { name: "gallery", root: "ui/gallery" },
  { name: "modules/markdown", root: "resources/modules/markdown" },
  { name: "modules/pdf", root: "resources/modules/pdf" },
  { name: "modules/docs", root: "resources/modules/docs" },
  { name: "modules/parlo", root: "resources/modules/parlo" },
  { name: "modules/slides", root: "resources/modules/slides" },
  { name: "modules/sheets", root: "resources/modules/sheets" },
  { name: "modules/3d-view", root: "resources/modules/3d-view" },
] as const;
