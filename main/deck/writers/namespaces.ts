const schemas = "http://schemas.openxmlformats.org";

/** What every part that is written anew begins with. */
export const XML_DECLARATION = `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n`;

export const NAMESPACES = {
  a: `${schemas}/drawingml/2006/main`,
  r: `${schemas}/officeDocument/2006/relationships`,
  p: `${schemas}/presentationml/2006/main`,
  mc: `${schemas}/markup-compatibility/2006`,
  a16: "http://schemas.microsoft.com/office/drawing/2014/main",
  a14: "http://schemas.microsoft.com/office/drawing/2010/main",
  p14: "http://schemas.microsoft.com/office/powerpoint/2010/main",
  p159: "http://schemas.microsoft.com/office/powerpoint/2015/09/main",
  c: `${schemas}/drawingml/2006/chart`,
  ole: `${schemas}/presentationml/2006/ole`,
  table: `${schemas}/drawingml/2006/table`,
  relationships: `${schemas}/package/2006/relationships`,
  contentTypes: `${schemas}/package/2006/content-types`,
} as const;

/** The attributes of the root of a slide or of a part like it. */
export const SLIDE_NAMESPACES = {
  "xmlns:a": NAMESPACES.a,
  "xmlns:r": NAMESPACES.r,
  "xmlns:p": NAMESPACES.p,
} as const;

/**
 * By this a choice of contents names `a14`. LibreOffice knows the usual prefix by its letters, and then shows a text
 * without its equations.
 */
export const EQUATIONS = "eq";
