/** Every text that the page shows, in the language chosen in the settings. */
export { fillPlaceholder } from "./fill-placeholder.ts";
export { I18nProvider, useI18n } from "./provider.tsx";
export { type Language, type MessageKey, viStrings } from "./tables.ts";
