/*
 * Starts the page: it hooks the copy, paste and select-all handling into the document, then draws
 * the app inside the providers of its language and its store.
 */
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import "../ui/controls.css";
import { limitSelectAll } from "../resources/modules/common/copied/select-all.ts";
import { I18nProvider } from "./i18n/index.ts";
import { AppRoot } from "./root/app-root.tsx";
import { AppProvider } from "./store/index.ts";

// The start need not wait for what reads a clipboard.
void import("../resources/modules/common/copied/fields.ts").then(({ copyWords, pasteWords }) => {
  document.addEventListener("copy", copyWords);
  document.addEventListener("paste", pasteWords);
});

limitSelectAll(place => place.closest(".thread"));

const root = document.getElementById("root");
// A page without this element gets no app, and nothing is thrown.
if (root) {
  createRoot(root).render(
    <StrictMode>
      <I18nProvider>
        <AppProvider>
          <AppRoot />
        </AppProvider>
      </I18nProvider>
    </StrictMode>,
  );
}
