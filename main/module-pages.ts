/** The pages of the document modules: each one's folder, and the setting that puts a development server in its place. */
export const modulePages = {
  docs: ["docs", "DOCS_RENDERER_URL"],
  sheets: ["sheets", "SHEETS_RENDERER_URL"],
  slides: ["slides", "SLIDES_RENDERER_URL"],
  pdf: ["pdf", "PDF_RENDERER_URL"],
  markdown: ["markdown", "MARKDOWN_RENDERER_URL"],
  threed: ["3d-view", "THREED_VIEW_RENDERER_URL"],
  meeting: ["parlo", "PARLO_RENDERER_URL"],
} as const;
