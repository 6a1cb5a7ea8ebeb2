import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { takingTurns } from "../../../../main/common/turns.ts";
import { IconButton, SearchField } from "../../../../ui/index.ts";
import { commonTexts, failed, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { findNext } from "../workbook/find.ts";

const texts = textsOf({
  findWhat: ["Tìm", "Find"],
  next: ["Kết quả sau", "Next"],
  notFound: ["Không thấy", "Not found"],
});

const inTurn = takingTurns();

/** Goes to the next cell that shows a text. Gives what there is to tell the user. */
export function goToNext(session: Session, text: string): Promise<string> {
  return inTurn(async () => {
    const isStillHere = session.noteHere();
    try {
      const found = await findNext(session.book, session.sheet, session.selection.active, text);
      if (!found) return texts.notFound;
      if (!isStillHere()) return "";
      session.showSheet(found.sheet.id);
      session.select(found.place);
      return "";
    } catch (error) {
      return failed(commonTexts.notDone, error);
    }
  });
}

interface FindBarProps {
  readonly session: Session;
  readonly text: string;
  onText(text: string): void;
  /** Another one brings the keyboard here. */
  readonly call: number;
  onClose(): void;
}

/** Finding in the workbook, above its cells. It keeps the keyboard until the user leaves it. */
export function FindBar({ session, text, onText, call, onClose }: FindBarProps) {
  const field = useRef<HTMLInputElement>(null);
  const [told, setTold] = useState("");
  // biome-ignore lint/correctness/useExhaustiveDependencies: each call brings the keyboard here
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, [call]);
  const next = () => text && void goToNext(session, text).then(setTold);
  const press = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Enter" || event.key === "F3") {
      // As a command F3 would give the keyboard to the cells, and the next search would replace one.
      event.preventDefault();
      next();
    }
    if (event.key === "Escape") onClose();
  };
  return (
    <search className="find-bar">
      <span>
        <SearchField
          ref={field}
          label={texts.findWhat}
          value={text}
          onKeyDown={press}
          onChange={({ target }) => {
            setTold("");
            onText(target.value);
          }}
        />
        <output>{told}</output>
        <IconButton small icon="arrowDown" label={texts.next} disabled={!text} onClick={next} />
        <IconButton small icon="close" label={commonTexts.close} onClick={onClose} />
      </span>
    </search>
  );
}
