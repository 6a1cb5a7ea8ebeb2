import { Empty } from "../../ui/index.ts";
import { AppLogo, appTitle, findCatalogueApp } from "../apps/index.ts";
import { useI18n } from "../i18n/index.ts";

/** The place of a work app that this version does not have yet. */
export function PaneToCome({ appId }: { appId: string }) {
  const { t, lang } = useI18n();
  const app = findCatalogueApp(appId);
  if (!app) return null;
  return (
    <section className="pane-to-come" aria-label={appTitle(app, lang)}>
      <AppLogo app={app} size={56} />
      <Empty title={appTitle(app, lang)}>{t("comingSoon")}</Empty>
    </section>
  );
}
