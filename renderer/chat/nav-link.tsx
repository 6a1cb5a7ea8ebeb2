import type { ReactNode } from "react";
import { tavri } from "../bridge.ts";
import { isNavLink, navTarget } from "./nav-target.ts";

/** A link of an answer: into the active document, or out of the application. */
export function NavLink({ address, children }: { address: string; children: ReactNode }) {
  if (isNavLink(address)) {
    const navigate = () =>
      void tavri()
        ?.docTabs.navigate(navTarget(address))
        .catch(() => {});
    return (
      <button type="button" className="answer-link" onClick={navigate}>
        {children}
      </button>
    );
  }
  return (
    <a
      href={address}
      title={address}
      onClick={event => {
        event.preventDefault();
        openOutside(address);
      }}
    >
      {children}
    </a>
  );
}

/** Opens an address in the user's browser. The main process decides whether it may. */
export function openOutside(address: string | null | undefined): void {
  if (address)
    void tavri()
      ?.openExternal(address)
      .catch(() => {});
}
