import { fileURLToPath } from "node:url";

/** The folder of the fonts that come with the application: Carlito in its four styles, with all letters of Vietnamese. */
export const BUNDLED_FONTS = fileURLToPath(new URL("../../../resources/fonts", import.meta.url));
