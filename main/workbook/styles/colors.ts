/** "#1a2b3c" as drawings store it: 1A2B3C. */
export const toRgbColor = (color: string) => color.replace(/^#/, "").toUpperCase();

/** "#1a2b3c" as cell formats store it: FF1A2B3C. */
const toArgbColor = (color: string) => `FF${toRgbColor(color)}`;

export const colorElement = (color: string, name = "color") =>
  `<${name} rgb="${toArgbColor(color)}"/>`;
