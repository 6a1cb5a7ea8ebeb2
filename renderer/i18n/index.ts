/** Every text that the page shows, in the language chosen in the settings. */
export { fillPlaceholder } from "./fill-placeholder.ts";
export { I18nProvider, useI18n } from "./provider.tsx";
export { enStrings, type Language, type MessageKey, uiStrings, viStrings } from "./tables.ts";
