/*
 * Starts the meeting window's page and shows the meeting while a visit is held, else the lobby.
 * Entering stores the visit; leaving clears it and keeps an optional reason for the next lobby to
 * show.
 */
import { StrictMode, useCallback, useState } from "react";
import { createRoot } from "react-dom/client";
import "../../../ui/controls.css";
import { limitSelectAll } from "../common/copied/select-all.ts";
import "./parlo.css";
import { Lobby } from "./lobby.tsx";
import { Meeting } from "./meeting.tsx";
import type { Visit } from "./service.ts";
import { language } from "./texts.ts";
import { WindowFrame } from "./window-frame.tsx";

/** The meeting window's page: the lobby, or the room that was entered from it. */
function Parlo() {
  const [visit, setVisit] = useState<Visit>();
  const [notice, setNotice] = useState<string>();
  // Stays the same function between renders: the meeting's timer depends on it and would start
  // over with each new one.
  const leave = useCallback((reason?: string) => {
    setNotice(reason);
    setVisit(undefined);
  }, []);
  return (
    <>
      <WindowFrame />
      {visit ? (
        <Meeting visit={visit} onLeave={leave} />
      ) : (
        <Lobby notice={notice} onEnter={setVisit} />
      )}
    </>
  );
}

document.documentElement.lang = language;
limitSelectAll(() => null);
const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <Parlo />
    </StrictMode>,
  );
}
