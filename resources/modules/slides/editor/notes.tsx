import { useEffect, useRef, useState } from "react";
import type { SlideComment } from "../../../../main/deck/writers/index.ts";
import { IconButton } from "../../../../ui/index.ts";
import { change, inTurn } from "../deck/changes.ts";
import { Draft } from "../deck/draft.ts";
import { edit, select, targetOf } from "../deck/edit.ts";
import { deck, nothing } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

/** What belongs to a slide and is not shown: the speaker's notes, and comments. */
export function Notes({ slideIndex, revision }: { slideIndex: number; revision: number }) {
  const field = useRef<HTMLTextAreaElement>(null);
  const draft = useRef<Draft>(undefined);
  const [comments, setComments] = useState<readonly SlideComment[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: any change may be one of the notes
  useEffect(() => {
    void inTurn(async () => {
      const asked = [tavri.slides.getNotes(slideIndex), tavri.comments.list(slideIndex)] as const;
      const [notes, comments] = await Promise.all(asked);
      setComments(comments);
      if (field.current && !draft.current && field.current.value !== notes)
        field.current.value = notes;
    });
  }, [slideIndex, revision]);

  const typed = () => {
    const given = deck.now;
    const send = () => {
      const text = field.current?.value ?? "";
      return change(() => tavri.slides.setNotes({ slideIndex: targetOf(given).slideIndex, text }));
    };
    draft.current ??= new Draft(send, () => {
      draft.current = undefined;
    });
    draft.current.changed();
  };
  const remove = ({ authorId, idx }: SlideComment) =>
    edit(async ({ slideIndex }) => !!(await tavri.comments.delete({ slideIndex, authorId, idx })));
  return (
    <div className="notes">
      <textarea
        ref={field}
        aria-label={texts.notes}
        placeholder={texts.notes}
        spellCheck={false}
        onFocus={() => select(nothing)}
        onInput={typed}
        onBlur={() => draft.current?.end()}
      />
      {comments.length > 0 && (
        <ul className="comments" aria-label={texts.comments}>
          {comments.map(comment => (
            <li key={`${comment.authorId} ${comment.idx}`}>
              <p>
                <strong>{comment.author}</strong> {comment.text}
              </p>
              <IconButton
                small
                icon="trash"
                label={texts.deleteComment}
                onClick={() => remove(comment)}
              />
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
