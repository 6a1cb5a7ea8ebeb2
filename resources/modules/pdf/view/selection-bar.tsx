/*
 * Shows one of two things: with nothing selected, a line of advice, and otherwise what the
 * selected note and its replies say, above the buttons for the given commands. Selection, tool and
 * typing come from the editor's state, while the replies are loaded asynchronously and appear once
 * they are there.
 */
import { useCallback } from "react";
import { Button } from "../../../../ui/index.ts";
import { type Command, startCommand } from "../../common/index.ts";
import { type Tool, useEditor } from "../editor.ts";
import type { Text } from "../edits/items.ts";
import { repliesTo } from "../edits/marks.ts";
import { texts } from "../texts.ts";
import { useLoaded } from "./in-sight.ts";

/**
 * A tool without an entry has no advice, and then the bar is not rendered.
 */
const hints: Partial<Record<Tool, string>> = {
  place: texts.hintPlace,
  text: texts.hintText,
  picture: texts.hintPicture,
  highlight: texts.hintMark,
  underline: texts.hintMark,
  strikeout: texts.hintMark,
};

/**
 * A refusal goes before the other two hints, which tell a line of the file from a newly typed
 * text.
 */
function hintFor({ old }: Text, isRefused: boolean): string {
  if (isRefused) return texts.hintRefused;
  return old ? texts.hintLine : texts.hintTyping;
}

/** Below the pages: what can be done with the selected thing and what a note says, or how the tool in hand is used. */
export function SelectionBar({ commands }: { commands: readonly Command[] }) {
  const { selected, tool, edits, typing, refused } = useEditor(state => state);
  // Depends on the edits too, so that a changed reply is listed anew while the selection stays the
  // same.
  const listReplies = useCallback(
    async () => (selected && edits ? repliesTo(selected) : []),
    [selected, edits],
  );
  const replies = useLoaded(listReplies) ?? [];
  if (!selected) {
    // Compared by identity: typing on makes a new object, so the refusal's hint gives way to the
    // usual one.
    const hint = typing ? hintFor(typing, typing === refused) : hints[tool];
    return hint && <p className="selection-bar hint">{hint}</p>;
  }
  const said = "contents" in selected && selected.contents ? [selected, ...replies] : replies;
  return (
    <section className="selection-bar" aria-label={texts.selection}>
      {said.map(({ id, author, contents }) => (
        <p key={id} className="said">
          <strong>{author}</strong> {contents}
        </p>
      ))}
      <div>
        {commands.map(
          command =>
            command.when !== false && (
              <Button
                key={command.label}
                small
                look="quiet"
                icon={command.icon}
                onClick={() => startCommand(command)}
              >
                {command.label}
              </Button>
            ),
        )}
      </div>
    </section>
  );
}
