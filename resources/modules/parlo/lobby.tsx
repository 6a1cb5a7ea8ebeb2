/*
 * Offers two forms, one for a new room and one for joining by code, and hands the visit that
 * results to its parent. Both go through the same handler, which sends a job and its body to
 * askForRoom and gets back either a room or an error to show. Both buttons are disabled while a
 * request runs.
 */
import { type FormEvent, useState } from "react";
import { Button, Notice, TextField } from "../../../ui/index.ts";
import { askForRoom, type Visit } from "./service.ts";
import { texts } from "./texts.ts";

/** Where a meeting begins: a new room, or the code of one that is open. */
export function Lobby({ notice, onEnter }: { notice?: string; onEnter: (visit: Visit) => void }) {
  const [name, setName] = useState("");
  const [code, setCode] = useState("");
  const [busy, setBusy] = useState(false);
  // The notice is only the first value, and later changes of it are not taken up. That is enough
  // because the page mounts a new lobby after each visit.
  const [error, setError] = useState(notice);

  const enter = (job: "tao" | "vao", body: Record<string, unknown>) => async (event: FormEvent) => {
    // The browser would otherwise submit the form itself and load the page anew.
    event.preventDefault();
    setBusy(true);
    const answer = await askForRoom(job, body);
    setBusy(false);
    if ("room" in answer) onEnter(answer);
    else setError(answer.error);
  };

  return (
    <main className="lobby">
      <h1>{texts.title}</h1>
      <p className="lobby-lead">{texts.lead}</p>
      {error && <Notice tone="danger">{error}</Notice>}
      <div className="lobby-ways">
        <form className="lobby-way" onSubmit={enter("tao", { ten: name.trim() })}>
          <h2>{texts.newRoom}</h2>
          <TextField
            label={texts.roomName}
            value={name}
            onChange={event => setName(event.target.value)}
          />
          <Button look="primary" type="submit" disabled={busy}>
            {texts.open}
          </Button>
        </form>
        <form className="lobby-way" onSubmit={enter("vao", { ma: code.trim() })}>
          <h2>{texts.joinRoom}</h2>
          <TextField
            label={texts.code}
            value={code}
            autoComplete="off"
            spellCheck={false}
            onChange={event => setCode(event.target.value)}
          />
          <Button type="submit" disabled={busy || !code.trim()}>
            {texts.join}
          </Button>
        </form>
      </div>
    </main>
  );
}
