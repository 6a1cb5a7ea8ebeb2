/*
 * Draws an app's picture at a given size, either from the table of line drawings or as a letter on
 * the app's accent colour. Both are hidden from screen readers, so the name has to stand beside
 * them as text.
 */
import "./apps.css";
import type { CatalogueApp } from "./catalogue.ts";
import { logos } from "./logos.ts";

/** A logo by its name in `logos`. */
export function Logo({ name, size = 40 }: { name: string; size?: number }) {
  // An unknown name gives an empty drawing without a background, not an error.
  const logo = logos[name];
  return (
    <svg
      aria-hidden="true"
      className="logo"
      width={size}
      height={size}
      viewBox="0 0 40 40"
      fill="none"
      stroke="#ffffff"
      strokeWidth="2.25"
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      <rect width="40" height="40" rx="10" fill={logo?.colour} stroke="none" />
      <path d={logo?.drawing} />
    </svg>
  );
}

/** An app's logo, or its letter when it has none. */
export function AppLogo({ app, size = 40 }: { app: CatalogueApp; size?: number }) {
  // The logo wins over the letter, so `mark` and `accent` matter only for apps missing from
  // `logos`.
  if (logos[app.appId]) return <Logo name={app.appId} size={size} />;
  return (
    <span
      aria-hidden="true"
      className="logo logo-mark"
      style={{ background: app.accent, width: size, height: size, fontSize: size / 2 }}
    >
      {app.mark}
    </span>
  );
}
