/*
 * Shows the notes and comments of one slide beneath each other. React renders the textarea without
 * a value: a NotesField made from the element fills it and receives its input, composition and
 * blur events. Comments are held in local state and read anew whenever the slide or the revision
 * changes.
 */
import { useEffect, useRef, useState } from "react";
import type { SlideComment } from "../../../../main/deck/writers/index.ts";
import { IconButton } from "../../../../ui/index.ts";
import { writeTab } from "../../common/native-keys.ts";
import { afterChanges } from "../deck/changes.ts";
import { edit, select } from "../deck/edit.ts";
import { nothing } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { NotesField } from "../text/notes-field.ts";
import { texts } from "../texts.ts";

/** What belongs to a slide and is not shown: the speaker's notes, and comments. */
export function Notes({ slideIndex, revision }: { slideIndex: number; revision: number }) {
  const field = useRef<NotesField>(undefined);
  const [comments, setComments] = useState<readonly SlideComment[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: any change may be one of the notes
  useEffect(() => {
    // Refs are set before effects run, so the field exists on the first pass too.
    void field.current?.show(slideIndex);
    void afterChanges(async () => setComments(await tavri.comments.list(slideIndex)));
  }, [slideIndex, revision]);

  // The index comes from what `edit` hands over and hides the prop of the same name. The list here
  // stays as it is until the effect reads it again.
  const remove = ({ authorId, idx }: SlideComment) =>
    edit(async ({ slideIndex }) => !!(await tavri.comments.delete({ slideIndex, authorId, idx })));
  return (
    <div className="notes">
      <textarea
        ref={element => {
          // This inline ref is called again after each render, first with null. `??=` keeps the
          // one NotesField, and whatever it holds, through that.
          if (element) field.current ??= new NotesField(element);
        }}
        aria-label={texts.notes}
        placeholder={texts.notes}
        spellCheck={false}
        onFocus={() => select(nothing)}
        onKeyDown={event => writeTab(event)}
        onInput={() => field.current?.typed()}
        onCompositionStart={() => field.current?.compose(true)}
        onCompositionEnd={() => field.current?.compose(false)}
        onBlur={() => field.current?.end()}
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
